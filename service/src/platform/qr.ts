import { renderSVG } from 'uqr'

let customersAddress = ''
export const setCustomersAddress = (address: string) => void (customersAddress = address)

/** An SVG picture as an address. */
export const svgAddress = (svg: string) => `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`

/** The address of one of the pages for customers, and the picture of a code that leads there. */
export const customersPage = (page: string) => `${customersAddress}/${page}`
export const codePicture = (page: string) => svgAddress(renderSVG(customersPage(page)))
