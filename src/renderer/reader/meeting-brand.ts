const GOOGLE_MEET_HOST = 'meet.google.com'
const ZOOM_DOMAIN = 'zoom.us'
const TEAMS_HOSTS: readonly string[] = ['teams.microsoft.com', 'teams.live.com']

export interface MeetingBrand {
  /** Where the invitation comes from. */
  readonly source: string
  /** The caption of the button that opens the meeting. */
  readonly join: string
}

/** How a meeting is called, by the host of its address. */
export function meetingBrand(address: string | undefined): MeetingBrand {
  const host = URL.parse(address ?? '')?.hostname.toLowerCase() ?? ''
  if (host === GOOGLE_MEET_HOST) return { source: 'Google Calendar', join: 'Join with Google Meet' }
  if (host === ZOOM_DOMAIN || host.endsWith(`.${ZOOM_DOMAIN}`)) {
    return { source: 'Calendar invite', join: 'Join Zoom meeting' }
  }
  if (TEAMS_HOSTS.includes(host)) return { source: 'Microsoft Teams', join: 'Join Teams meeting' }
  return { source: 'Calendar invite', join: 'Join meeting' }
}
