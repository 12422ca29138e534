/** A figure with its sign, a positive one too. */
export const signed = (figure: string | number = 0) => (Number(figure) > 0 ? `+${figure}` : String(figure))
