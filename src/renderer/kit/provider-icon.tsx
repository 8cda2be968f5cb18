import { Mail } from 'lucide-react'
import type { ReactNode } from 'react'
import type { PresetProvider, ProviderKind } from '../../shared/providers.ts'

/** Letters on a tile, for providers that are known by their name. */
function tile(color: string, text: string, fontSize: number): ReactNode {
  return (
    <>
      <rect x="2" y="2" width="20" height="20" rx="5.5" fill={color} />
      <text
        x="12"
        y="12.5"
        textAnchor="middle"
        dominantBaseline="central"
        fontSize={fontSize}
        fontWeight="800"
        fill="#fff"
      >
        {text}
      </text>
    </>
  )
}

const MARKS: Readonly<Record<PresetProvider, ReactNode>> = {
  gmail: (
    <g fill="none" strokeWidth="3.4" strokeLinejoin="round">
      <path d="M4.2 19V7" stroke="#4285f4" />
      <path d="M19.8 19V7" stroke="#34a853" />
      <path d="m4.2 7 7.8 6 7.8-6" stroke="#ea4335" />
    </g>
  ),
  outlook: (
    <>
      <rect x="8" y="4" width="14" height="16" rx="2.5" fill="#50a8ea" />
      <path d="m8 9 7 5 7-5v9a2 2 0 0 1-2 2H10a2 2 0 0 1-2-2Z" fill="#1f7fd1" />
      <rect x="2" y="7" width="11" height="11" rx="2.5" fill="#0f5ea8" />
      <circle cx="7.5" cy="12.5" r="2.6" fill="none" stroke="#fff" strokeWidth="1.7" />
    </>
  ),
  icloud: <path d="M7 19a4.6 4.6 0 0 1-.7-9.1 5.6 5.6 0 0 1 10.6-1.5A5.3 5.3 0 0 1 17 19Z" fill="#3b9df2" />,
  yahoo: (
    <text
      x="12"
      y="12.5"
      textAnchor="middle"
      dominantBaseline="central"
      fontSize="17"
      fontWeight="900"
      fill="light-dark(#5f01d1, #a974ff)"
    >
      Y!
    </text>
  ),
  qq: tile('#1296db', 'QQ', 10.5),
  '163': tile('#d8342b', '163', 9.5),
  aliyun: (
    <g fill="none" stroke="#ff6a00" strokeWidth="2.6" strokeLinecap="round" strokeLinejoin="round">
      <path d="M8.5 5.5H6A2.8 2.8 0 0 0 3.2 8.3v7.4A2.8 2.8 0 0 0 6 18.5h2.5" />
      <path d="M15.5 5.5H18a2.8 2.8 0 0 1 2.8 2.8v7.4a2.8 2.8 0 0 1-2.8 2.8h-2.5" />
      <path d="M9.5 12h5" />
    </g>
  )
}

/** The mark by which users know their provider; an envelope for every other server. */
export function ProviderIcon({ kind, size = 20 }: { readonly kind: ProviderKind; readonly size?: number }) {
  if (kind === 'imap' || kind === 'demo') return <Mail aria-hidden size={size - 2} className="shrink-0 text-muted" />
  return (
    <svg aria-hidden="true" width={size} height={size} viewBox="0 0 24 24" className="shrink-0">
      {MARKS[kind]}
    </svg>
  )
}
