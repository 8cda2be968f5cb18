/** What the program calls itself, and where its makers are found. */
export const APP_NAME = 'Pelliwick'
export const APP_WEBSITE = 'https://pelliwick.example'
export const APP_WEBSITE_LABEL = 'pelliwick.example'
