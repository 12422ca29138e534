/** A gain bears its sign, as a loss does. */
export const signed = (figure: string | number = 0) => (Number(figure) > 0 ? `+${figure}` : String(figure))
