/*
 * Shows the balance of extra AI credits and, where packs are on sale, a card to buy each one. The
 * balance and packs come from the billing store, with the account's own quota standing in until
 * billing is known. A promo code in the store lowers the price on the cards it covers. Pressing
 * Buy hands the pack to useBuy; the store's busy and pending purchases then drive the spinner and
 * the waiting note.
 */
import type { CreditPack, Promo, SignedInAccount } from '../../../bridge/ai-account.ts'
import { SparkleIcon } from '../../kit/icons.tsx'
import { SettingsCard, SettingsSection } from '../../kit/settings-widgets.tsx'
import { Spinner } from '../../kit/spinner.tsx'
import { promoFor, useBilling, useCredits } from './billing-store.ts'
import { grouped, moneyLabel } from './billing-words.ts'
import { PLAN_BUTTON } from './plan-offer-action.tsx'
import { RegularPrice } from './plan-parts.tsx'
import { PENDING_NOTES, useBuy } from './purchase.ts'

export function ExtraCredits({ account }: { readonly account: SignedInAccount }) {
  const { balance, packs } = useCredits() ?? { balance: account.ownKey ? 0 : (account.quota?.credits ?? 0), packs: [] }
  // The selector returns the stored promo object itself or null, never a new object, so unrelated
  // store changes don't render this anew.
  const promo = useBilling((state) => promoFor('credits', state))
  const waiting = useBilling(({ pending }) => pending?.action === 'credits')
  // With no packs on sale, the section still appears for a balance that is left over; it goes only
  // when both are missing.
  if (packs.length === 0 && balance <= 0) return null
  return (
    <SettingsSection
      title="Extra AI credits"
      description="Top up when you need more than your monthly allowance. Extra credits are used once the allowance runs out, never expire, and work on all your devices."
      note={waiting && <span role="status">{PENDING_NOTES.credits}</span>}
    >
      <SettingsCard className="@container flex flex-col gap-3 py-4">
        <p className="flex items-baseline gap-1.5">
          <span className="mr-auto font-medium">Extra credits left</span>{' '}
          <strong className="font-bold text-lg tabular-nums">{grouped(balance)}</strong>{' '}
          <span className="text-muted text-sm">AI tokens</span>
        </p>
        {packs.length > 0 && (
          <div className="grid @min-[480px]:grid-cols-3 gap-2.5">
            {packs.map((pack) => (
              <CreditPackCard key={pack.id} pack={pack} promo={promo} />
            ))}
          </div>
        )}
      </SettingsCard>
    </SettingsSection>
  )
}

function CreditPackCard({ pack, promo }: { readonly pack: CreditPack; readonly promo: Promo | null }) {
  const busy = useBilling(({ busy }) => busy)
  const buy = useBuy()
  // The busy purchase is shared by all cards: every Buy button is disabled while any payment page
  // opens, but only the pack being bought shows the spinner.
  const opening = busy?.action === 'credits' && busy.pack === pack.id
  // A promo lists its own price for each pack it covers. For a pack at 500 with a deal at 400 in
  // eur, the card shows €4 with €5 as the regular price; a pack without an entry keeps its normal
  // price and no mention of the code.
  const deal = promo?.packs?.find(({ id }) => id === pack.id)
  const name = `${grouped(pack.tokens)} AI tokens`
  return (
    <article aria-label={name} className="relative flex flex-col gap-2 rounded-xl bg-surface p-3">
      <p className="flex items-center gap-1 font-medium text-[13px]">
        <span className="text-accent-ink">
          <SparkleIcon size={14} />
        </span>
        {name}
      </p>
      <div className="mb-auto">
        <p className="flex items-baseline gap-2 font-bold text-lg">
          {moneyLabel(deal ?? pack)}
          {deal && <RegularPrice>{moneyLabel(pack)}</RegularPrice>}
        </p>
        {promo && deal && <p className="text-muted text-xs">With {promo.code}</p>}
      </div>
      <button
        type="button"
        aria-label={`Buy ${name}`}
        disabled={busy !== null}
        onClick={() => buy({ action: 'credits', pack: pack.id })}
        className={`${PLAN_BUTTON} bg-accent-soft text-accent-ink`}
      >
        {opening && <Spinner />}
        {opening ? 'Opening Stripe…' : 'Buy'}
      </button>
    </article>
  )
}
