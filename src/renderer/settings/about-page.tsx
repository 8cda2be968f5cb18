import { ArrowUpRight, ListChecks, Mail } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { UpdateState, UpdateStatus } from '../../bridge/system.ts'
import { APP_WEBSITE_LABEL } from '../../shared/product.ts'
import { formatReaderTime } from '../kit/formats.ts'
import { SparkleIcon } from '../kit/icons.tsx'
import { SettingsCard, SettingsRow, SettingsSection, SettingsStatus } from '../kit/settings-widgets.tsx'
import { INNER_FOCUS_RING, linkButton, pillPrimary, pillTinted, rowSeparator } from '../kit/styles.ts'
import { Switch } from '../kit/switch.tsx'
import { useApp } from '../state/app.ts'
import { currentOs, type Os } from '../state/platform.ts'
import {
  checkForAppUpdates,
  downloadAppUpdate,
  installAppUpdate,
  loadUpdateState,
  setAutoDownloadUpdates,
  useUpdates
} from '../state/updates.ts'
import { openWebsite } from '../state/website.ts'

declare const __APP_VERSION__: string

const OS_NAMES: Readonly<Record<Os, string>> = { mac: 'Mac', windows: 'Windows', linux: 'Linux' }

const LINKS = [
  { label: 'Help & Support', path: '/support' },
  { label: 'Privacy Policy', path: '/privacy' },
  { label: 'Terms of Service', path: '/terms' }
]

const FALLBACK_STATE: UpdateState = {
  currentVersion: __APP_VERSION__,
  autoDownload: true,
  status: { phase: 'idle', lastCheckedAt: null }
}

type UnavailableReason = Extract<UpdateStatus, { phase: 'unavailable' }>['reason']

const UNAVAILABLE_COPY: Readonly<Record<UnavailableReason, { readonly title: string; readonly detail: string }>> = {
  development: {
    title: 'Updates run in installed builds',
    detail: 'Development and source checkouts do not replace themselves on disk.'
  },
  portable: {
    title: 'Manual updates only',
    detail: 'Portable Windows builds don’t self-update; download new releases from the website.'
  },
  'package-format': {
    title: 'AppImage required for automatic updates',
    detail: 'On Linux, automatic updates work with the AppImage build.'
  },
  unconfigured: {
    title: 'Updates are not configured',
    detail: 'This build does not have a valid HTTPS update feed.'
  }
}

export function AboutSettingsTab() {
  return (
    <>
      <AppBanner />
      <UpdateSettings />
      <HelpLinks />
    </>
  )
}

function AppBanner() {
  const demo = useApp(({ platform }) => platform === 'web-demo')
  return (
    <div className="flex items-center gap-4 rounded-2xl bg-accent-soft px-6 py-5">
      <div className="min-w-0 flex-1">
        <p className="font-bold text-lg">Pelliwick for {OS_NAMES[currentOs()]}</p>
        <p className="text-muted">
          Version {__APP_VERSION__}
          {demo && ' · Web demo'} ·{' '}
          <button type="button" className={linkButton} onClick={() => openWebsite()}>
            {APP_WEBSITE_LABEL}
          </button>
        </p>
      </div>
      <div aria-hidden className="hidden gap-2 text-accent-ink xl:flex">
        {[<ListChecks key="list" size={20} />, <Mail key="mail" size={20} />, <SparkleIcon key="sparkle" />].map(
          (icon) => (
            <span key={icon.key} className="grid size-11 place-items-center rounded-full bg-surface shadow-soft">
              {icon}
            </span>
          )
        )}
      </div>
    </div>
  )
}

function UpdateSettings() {
  const update = useUpdates(({ update }) => update)
  const isKnown = update !== null
  useEffect(() => {
    if (!isKnown) void loadUpdateState()
  }, [isKnown])
  const state = update ?? FALLBACK_STATE
  return (
    <SettingsSection title="Updates">
      <SettingsCard>
        <div aria-live="polite" className={`flex min-h-16 items-center gap-4 py-3 ${rowSeparator}`}>
          <StatusBody state={state} />
        </div>
        <SettingsRow
          title="Download updates automatically"
          description="New versions download in the background and install when you restart Pelliwick."
          control={(names) => (
            <Switch
              {...names}
              checked={state.autoDownload}
              onChange={({ target }) => void setAutoDownloadUpdates(target.checked)}
            />
          )}
        />
      </SettingsCard>
    </SettingsSection>
  )
}

function StatusBody({ state: { currentVersion, status } }: { readonly state: UpdateState }) {
  switch (status.phase) {
    case 'unavailable':
      return <SettingsStatus {...UNAVAILABLE_COPY[status.reason]} />
    case 'idle': {
      const checked = status.lastCheckedAt
      const detail =
        checked === null ? 'Pelliwick looks for new versions every few hours.' : `Last checked ${checkedWhen(checked)}`
      return <SettingsStatus title="Updates are checked automatically" detail={detail} action={<CheckButton />} />
    }
    case 'checking':
      return (
        <SettingsStatus
          title="Checking for updates…"
          detail="Looking for a newer version of Pelliwick."
          action={
            <button type="button" disabled className={pillTinted}>
              Checking…
            </button>
          }
        />
      )
    case 'not-available':
      return (
        <SettingsStatus
          title="Pelliwick is up to date"
          detail={`Version ${currentVersion} is the latest version · checked ${checkedWhen(status.checkedAt)}`}
          action={<CheckButton />}
        />
      )
    case 'available':
      return (
        <SettingsStatus
          title={`Pelliwick ${status.version} is available`}
          detail="Download the update when you’re ready to install it."
          action={
            <button type="button" className={pillPrimary} onClick={() => void downloadAppUpdate()}>
              Download update
            </button>
          }
        />
      )
    case 'downloading':
      return <DownloadProgress version={status.version} percent={status.percent} />
    case 'downloaded':
      return (
        <SettingsStatus
          title={`Pelliwick ${status.version} is ready to install`}
          detail="Restart Pelliwick to finish updating, or it updates the next time you quit."
          action={<RestartButton />}
        />
      )
    case 'error': {
      const retry = status.version ? downloadAppUpdate : checkForAppUpdates
      return (
        <SettingsStatus
          title={status.version ? `Could not download Pelliwick ${status.version}` : 'Could not check for updates'}
          detail={
            <span role="alert" className="text-danger">
              {status.message}
            </span>
          }
          action={
            <button type="button" className={pillTinted} onClick={() => void retry()}>
              {status.version ? 'Retry download' : 'Try again'}
            </button>
          }
        />
      )
    }
  }
}

function CheckButton() {
  return (
    <button type="button" className={pillTinted} onClick={() => void checkForAppUpdates()}>
      Check for updates
    </button>
  )
}

function RestartButton() {
  const [restarting, setRestarting] = useState(false)
  const restart = async () => {
    setRestarting(true)
    await installAppUpdate()
    setRestarting(false)
  }
  return (
    <button type="button" disabled={restarting} className={pillPrimary} onClick={() => void restart()}>
      {restarting ? 'Restarting…' : 'Restart to update'}
    </button>
  )
}

function DownloadProgress({ version, percent }: { readonly version: string; readonly percent: number }) {
  return (
    <div className="flex-1">
      <p className="flex justify-between font-medium">
        <span>
          {percent >= 100 ? 'Preparing' : 'Downloading'} Pelliwick {version}…
        </span>
        <span aria-hidden>{percent}%</span>
      </p>
      <div
        role="progressbar"
        aria-label="Update download progress"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
        className="mt-2 h-1.5 overflow-hidden rounded-full bg-fill-strong"
      >
        <div
          className="h-full rounded-full bg-accent transition-[width] duration-200"
          style={{ width: `${percent}%` }}
        />
      </div>
    </div>
  )
}

function HelpLinks() {
  return (
    <SettingsSection title="Help & Legal">
      <ul className="rounded-2xl bg-fill">
        {LINKS.map(({ label, path }) => (
          <li key={path} className={rowSeparator}>
            <button
              type="button"
              onClick={() => openWebsite(path)}
              className={`flex min-h-12 w-full items-center justify-between rounded-2xl px-4 text-left transition-colors hover:bg-fill ${INNER_FOCUS_RING}`}
            >
              {label}
              <ArrowUpRight aria-hidden size={17} className="text-muted" />
            </button>
          </li>
        ))}
      </ul>
    </SettingsSection>
  )
}

/** The reader's time, as it stands within a sentence. */
function checkedWhen(time: number): string {
  return formatReaderTime(time).replace(/^(?:Just now|Yesterday)/, (word) => word.toLowerCase())
}
