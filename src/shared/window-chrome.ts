/** Where macOS draws its window buttons over the page: the place of the first and the size of each. */
export const TRAFFIC_LIGHTS = { x: 26, y: 30, buttonWidth: 14, buttonHeight: 16, spacing: 20 } as const

/** The height of the page's top bars, and of the window controls that Windows and Linux lay over them. */
export const TOP_BAR_HEIGHT = 68
