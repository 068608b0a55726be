/*
 * Shows the tips that the support mode offers and takes the player through buying one. The mode
 * supplies the products, the store's prices are loaded separately and matched to them by id, and a
 * tap on a row runs the purchase, whose result appears below the list. A single purchase runs at a
 * time, and all rows are disabled meanwhile. When the offer ends, the page goes back by itself.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { supportOfferOn, type TipProduct, useSupportMode } from './supportMode'
import {
  buyTip,
  loadTipPrices,
  supportLead,
  type TipPrice,
  type TipPurchaseResult,
  tipsAvailable,
  useMySupport,
} from './tips'

/**
 * There is no default, so with strict checks TypeScript reports a size that is added to TipProduct
 * without a label. At run time readSupportMode admits just these four sizes.
 */
export function tipLabel(size: TipProduct['size']): string {
  switch (size) {
    case 'small':
      return tr('A small tip')
    case 'medium':
      return tr('A tip')
    case 'large':
      return tr('A big tip')
    case 'monthly':
      return tr('Monthly support')
  }
}

/**
 * One shared array, because usePrices has the list as a dependency of its effect: a new empty
 * array in each render would count as a change and request the prices again.
 */
const NONE: readonly TipProduct[] = []

/**
 * Prices start out empty and arrive later, so a row has to do without one until then, or for good
 * if the store names none for its id.
 */
function usePrices(products: readonly TipProduct[]): readonly TipPrice[] {
  const [prices, setPrices] = useState<readonly TipPrice[]>([])
  usePageEffect(() => {
    // Cleared when the products change or the page closes, so that a late answer for an old list
    // can't replace newer prices.
    let wanted = true
    void loadTipPrices(products).then((found) => wanted && setPrices(found))
    return () => {
      wanted = false
    }
  }, [products])
  return prices
}

/** Where a player gives the developer a tip through the store. It unlocks nothing. */
export function SupportDeveloperScreen() {
  const goBack = useGoBack()
  const mode = useSupportMode()
  const isOn = supportOfferOn(mode)
  const isSupporter = useMySupport()?.active
  // The mode can list valid products even while tips are off, so the list is used only if the
  // offer is on. Its array keeps its identity until the mode's content changes, which keeps the
  // price effect from running again.
  const products = isOn ? mode.phones.products : NONE
  const prices = usePrices(products)
  // Kept from the first render, so the rows don't switch between enabled and disabled on this
  // account while the page is open.
  const [isAvailable] = useState(tipsAvailable)
  // Holds the product's id instead of a flag: one row shows that it is sending, while any value
  // disables them all.
  const [buying, setBuying] = useState<string>()
  const [result, setResult] = useState<TipPurchaseResult>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: run only when the offer ends
  usePageEffect(() => {
    // Applies on opening as well, so the page doesn't stay open if tips are already off.
    if (!isOn) goBack()
  }, [isOn])

  async function buy(product: TipProduct) {
    if (buying) return
    setBuying(product.id)
    // Removes the previous outcome first; otherwise an old thank-you or error would stand below
    // the list during the new purchase.
    setResult(undefined)
    setResult(await buyTip(product))
    setBuying(undefined)
  }

  // If the offer is on but tips aren't available here, the rows stay visible but disabled, and a
  // caption tells why.
  return (
    <Screen>
      <ScreenHeader title={tr('Support the Developer')} overline={tr('Support')} />
      <Panel accent>
        <View style={rowStyles.column}>
          <Text>{supportLead()}</Text>
          {isSupporter && <Text tone="accent">{tr('Thank you for supporting the developer.')}</Text>}
        </View>
      </Panel>
      <Panel title={tr('Tips')}>
        <View style={rowStyles.column}>
          {products.map((product) => (
            <TipRow
              key={product.id}
              label={tipLabel(product.size)}
              price={prices.find(({ id }) => id === product.id)?.price}
              isBuying={buying === product.id}
              disabled={!isAvailable || buying !== undefined}
              onPress={() => void buy(product)}
            />
          ))}
          {isOn && !isAvailable && (
            <Text variant="caption" tone="muted">
              {tr('Tips arrive with the next update from the store.')}
            </Text>
          )}
          <Outcome result={result} />
          {isOn && (
            <Text variant="caption" tone="muted">
              {tr('Paid through the store. Quorvel stays free and unlocks nothing.')}
            </Text>
          )}
        </View>
      </Panel>
      <AccentButton fullWidth variant="outline" title={tr('Done')} onPress={goBack} />
    </Screen>
  )
}

/**
 * Results without a case of their own, and the time before the first purchase, show nothing.
 */
function Outcome({ result }: { result?: TipPurchaseResult }) {
  switch (result) {
    case 'done':
      return <Text tone="accent">{tr('Thank you for supporting the developer.')}</Text>
    case 'failed':
      return <Text tone="danger">{tr('The store did not complete the purchase. Nothing was charged.')}</Text>
    // Kept apart from a failure, whose text promises that nothing was charged; here that is
    // unknown, and a second try could pay twice.
    case 'unconfirmed':
      return (
        <Text tone="danger">
          {tr('The store hasn’t confirmed this tip. Check there before you try again.')}
        </Text>
      )
    default:
      return null
  }
}

interface TipRowProps {
  label: string
  price?: string
  isBuying: boolean
  /**
   * Set for every row while any purchase runs, unlike isBuying, which marks the one that was
   * tapped.
   */
  disabled: boolean
  onPress: () => void
}

function TipRow({ label, price, isBuying, disabled, onPress }: TipRowProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={[styles.row, disabled && styles.disabled]}
    >
      <Icon name="star" size={20} color={accent} />
      <View style={rowStyles.name}>
        <Text variant="subheading">{label}</Text>
        {price ? (
          <Text variant="caption" tone="muted">
            {price}
          </Text>
        ) : null}
      </View>
      {isBuying ? (
        <Text variant="caption" tone="muted">
          {tr('Sending…')}
        </Text>
      ) : (
        <Icon name="chevron-right" size={18} color={accent} />
      )}
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three, minHeight: 48 },
  disabled: { opacity: 0.6 },
}))
