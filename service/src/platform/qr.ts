import { renderSVG } from 'uqr'

/** The picture of a code that carries this text. */
export const codePicture = (text: string) => `data:image/svg+xml;base64,${Buffer.from(renderSVG(text)).toString('base64')}`
