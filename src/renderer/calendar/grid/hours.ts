/** In pixels. */
export const HOUR_HEIGHT = 72

/** Between the header and the hour to which the grid scrolls, in pixels. */
export const SCROLL_MARGIN = 12

export const HOURS = Array.from({ length: 24 }, (_, hour) => hour)

export function hourLabel(hour: number): string {
  return `${String(hour).padStart(2, '0')}:00`
}

export function minutesToPixels(minutes: number): number {
  return (minutes / 60) * HOUR_HEIGHT
}
