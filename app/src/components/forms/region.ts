/** From the province down, in one word. A city that is a province is named once. */
export const regionName = (names: string[]) => [...new Set(names)].join('')
