import type { SmartLabel } from '../../../shared/insight.ts'

/** A set to start with, for whoever asks for it. */
export const DEFAULT_SMART_LABELS: readonly SmartLabel[] = [
  {
    id: 'ai-news',
    name: 'AI News',
    color: 'green',
    description: 'Newsletters and articles about artificial intelligence, machine learning and AI products.'
  },
  {
    id: 'finance',
    name: 'Finance',
    color: 'orange',
    description: 'Receipts, invoices, payments, bank or card statements, subscriptions and billing.'
  },
  {
    id: 'travel',
    name: 'Travel',
    color: 'teal',
    description: 'Flights, hotels, rentals, bookings, itineraries and check-in reminders.'
  },
  {
    id: 'updates',
    name: 'Updates',
    color: 'purple',
    description: 'Product notifications, account and security alerts, deliveries and service updates.'
  },
  {
    id: 'work',
    name: 'Work',
    color: 'blue',
    description: 'Work conversations with colleagues, partners or clients, meetings and projects.'
  }
]
