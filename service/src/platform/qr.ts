import { renderSVG } from 'uqr'

let customers = ''
export const setCustomers = (address: string) => void (customers = address)

/** The picture of a code that leads to one of the pages for customers. */
export const codePicture = (page: string) =>
  `data:image/svg+xml;base64,${Buffer.from(renderSVG(`${customers}/${page}`)).toString('base64')}`
