import { renderSVG } from 'uqr'

let customersAddress = ''
export const setCustomersAddress = (address: string) => void (customersAddress = address)

/** The picture of a code that leads to one of the pages for customers. */
export const codePicture = (page: string) =>
  `data:image/svg+xml;base64,${Buffer.from(renderSVG(`${customersAddress}/${page}`)).toString('base64')}`
