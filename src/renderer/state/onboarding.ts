const KEY = 'pelliwick-onboarding-seen'

/** Whether the welcome screen was dismissed on this computer. */
export function isOnboardingDismissed(): boolean {
  try {
    return localStorage.getItem(KEY) === '1'
  } catch {
    return false
  }
}

export function setOnboardingDismissed(): void {
  try {
    localStorage.setItem(KEY, '1')
  } catch {
    // It stays away for this page's life all the same.
  }
}
