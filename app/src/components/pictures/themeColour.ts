/** What is drawn on a canvas has the theme's colours, too. */
export const themeColour = (name: 'card' | 'danger' | 'faint' | 'ink' | 'text') =>
  getComputedStyle(document.documentElement).getPropertyValue(`--${name}`)
