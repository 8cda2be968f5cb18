/*
 * Holds the wording of the comparison table: one list for what every plan includes, one for
 * planned member benefits. PlanComparison draws a row per entry in the order given here, so moving
 * an entry moves its row.
 */
import type { Tier } from './plans.ts'

/**
 * A benefit without tiers gets a check mark in every column. With tiers, each column shows its own
 * text, and a plan left out of the record shows a dash.
 */
export interface Benefit {
  /**
   * Also serves as the React key of the row, so it must be unique within its list.
   */
  readonly label: string
  /**
   * Shown only while the row is expanded.
   */
  readonly detail: string
  /** What each plan gets of it. Without this, every plan has it. */
  readonly tiers?: Readonly<Partial<Record<Tier, string>>>
}

/**
 * The table remembers the expanded row by object identity. These entries are created once with the
 * module, which keeps that comparison valid between renders; building them anew each time would
 * close the row.
 */
export const FEATURES: readonly Benefit[] = [
  {
    label: 'Multiple mailboxes, search and conversations',
    detail: 'Bring Gmail, Outlook, iCloud, Yahoo, QQ, and custom IMAP/SMTP accounts together in one threaded inbox.'
  },
  {
    label: 'Calendar and tasks',
    detail: 'Keep your schedule, subscribed calendars, and email-linked to-dos right alongside your mail.'
  },
  {
    label: 'AI summaries, smart categories and labels',
    detail: 'Automatically distill incoming emails into brief summaries and organize them with smart labels.'
  },
  {
    label: 'AI schedule extraction',
    detail: 'Detect meetings, deadlines, and event times inside messages so you can add them in one click.'
  },
  {
    label: 'Email translation and text explanation',
    detail: 'Translate whole messages or highlight any passage for an instant translation or plain explanation.'
  },
  {
    label: 'AI assistant',
    detail:
      'Ask questions across your inbox, locate past threads, and get quick answers beside the email you are reading.'
  },
  {
    label: 'Writing assistance and AI reply drafts',
    detail: 'Generate ready-to-edit reply drafts, polish tone, and refine selected text inside the composer.'
  },
  {
    label: 'Local AI agent access via MCP',
    detail: 'Connect compatible local AI agents securely over MCP while Pelliwick is running on desktop.'
  }
]

/**
 * No entry names the free plan, so its column would show a dash in these rows.
 */
export const PLANNED_BENEFITS: readonly Benefit[] = [
  {
    label: 'Email support',
    detail: 'Planned member benefit — direct email support for account and app questions once support channels launch.',
    tiers: { pro: 'Member email support', ultra: 'Priority email support' }
  },
  {
    label: 'Bug reports and feature requests',
    detail:
      'Planned member benefit — a dedicated channel to report issues and suggest improvements, with priority review for Ultra.',
    tiers: { pro: 'Member feedback channel', ultra: 'Member channel with priority review' }
  },
  {
    label: 'Early access to new features',
    detail:
      'Planned member benefit — optional opt-in previews of upcoming Pelliwick features as they become available.',
    tiers: { pro: 'Opt-in when available', ultra: 'Opt-in when available' }
  }
]
