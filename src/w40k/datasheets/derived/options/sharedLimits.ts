import type { SharedCap } from '@/w40k/data/records'
import { rowCeiling } from './bounds'
import {
  allowanceWords,
  capBySize,
  capsOf,
  holderLimit,
  holdersOf,
  isSlotPool,
  type OptionInGroup,
  othersOn,
} from './caps'
import type { ModelKind, OptionsContext } from './kit'
import type { SharedLimit } from './records'

interface CapPlace {
  /** The model type or option beside which the limit is shown. */
  me: Parameters<typeof othersOn>[2]
  sizes: readonly number[]
  /** Whether the limit's numbers are already shown, and needn't be repeated. */
  said: boolean
}

/**
 * A shared limit as shown beside one model type or option, with the other types and options that count against it.
 * Undefined if there are no others.
 */
export function sharedLimit(
  { composition }: OptionsContext,
  cap: SharedCap,
  { me, sizes, said }: CapPlace,
): SharedLimit | undefined {
  const others = othersOn(composition, cap, me)
  if (!others.length) return undefined
  const allowance = said ? '' : allowanceWords(cap, sizes)
  return {
    with: others.map((other) => other.name),
    withShown: others.map((other) => other.shown),
    ...(allowance && { allowance }),
    bySize: capBySize(cap, sizes),
  }
}

export const isDefined = <T>(value: T | undefined): value is T => value !== undefined

/** The other slot that offers the same weapon, if a single model can carry it only once. */
function otherSlotOf(
  { composition }: OptionsContext,
  cap: SharedCap,
  { holder, sizes }: { holder: OptionInGroup; sizes: readonly number[] },
): string | undefined {
  const { model, group, option } = holder
  const onlyThis = cap.options?.every((entry) => entry.model === model.name && entry.option === option.name)
  if (cap.models?.length || !onlyThis) return undefined
  const [other, second] = holdersOf(composition, cap).filter((entry) => entry.group !== group)
  const once = capBySize(cap, sizes).every(
    ({ models, max }) => max === 1 && rowCeiling(composition, model, models) === 1,
  )
  return other && !second && once ? other.group.name : undefined
}

export function sharedLimitsOf(card: OptionsContext, kind: ModelKind, holder: OptionInGroup): SharedLimit[] {
  const { composition } = card
  return capsOf(composition, holder)
    .map((cap): SharedLimit | undefined => {
      const said =
        kind.sizes.length > 0 &&
        capBySize(cap, kind.sizes).every(
          ({ models, max }) => holderLimit(composition, holder, models) === max,
        )
      const shared = sharedLimit(card, cap, { me: holder, sizes: kind.sizes, said })
      if (!shared) return undefined
      const oneSlot = otherSlotOf(card, cap, { holder, sizes: kind.sizes })
      return {
        ...shared,
        ...(oneSlot !== undefined && { oneSlot }),
        ...(isSlotPool(composition, cap, holder) && { pooled: true as const }),
      }
    })
    .filter(isDefined)
}
