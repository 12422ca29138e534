/** This edition of the app and its service. */
export const edition = { version: '4.2.60', version_code: 4260 }
