// Where customers find the store's pages.
import { baseURL } from './http'

export const serviceAddress = new URL(baseURL.replace(/\/api$/, '') || '/', location.href).href.replace(/\/$/, '')
/** Another address may serve them. */
export const customersAddress: string = import.meta.env.VITE_CUSTOMERS ?? serviceAddress
