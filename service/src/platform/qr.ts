import { renderSVG } from 'uqr'

let customersAddress = ''
export const setCustomersAddress = (address: string) => void (customersAddress = address)

/** The address of one of the pages for customers, and the picture of a code that leads there. */
export const customersPage = (page: string) => `${customersAddress}/${page}`
export const codePicture = (page: string) => `data:image/svg+xml;base64,${Buffer.from(renderSVG(customersPage(page))).toString('base64')}`
