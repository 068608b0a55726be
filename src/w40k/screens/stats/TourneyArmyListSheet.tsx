/*
 * Opens one tournament placing in the army sheet, either as units or as plain text. `read` picks
 * the form from the parse status when the sheet mounts, and the result lands in `shown`, which
 * decides what the sheet displays and whether a copy is offered. The player can replace the units
 * with the submitted text, or turn them into a list of their own. The `open` flag is shared by
 * both requests, so an answer that arrives after closing is dropped.
 */
import { useRef, useState } from 'react'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Icon } from '@/ui/Icon'
import { usePageEffect } from '@/ui/pageOpening'
import {
  placingList,
  placingListRaw,
  type TourneyEvent,
  type TourneyPlacing,
} from '@/w40k/battle/public/mirror'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { ArmySheet } from '../army/ArmySheet'
import { placingAccent } from './TourneyPanel'
import { useCopyList } from './useCopyList'

export interface TourneyPlacingWithEvent {
  event: TourneyEvent
  placing: TourneyPlacing
}

/** The units of a list, or a text if they aren't known. */
type Shown = { army: SharedArmy } | { text: string }

/**
 * The limit handed to `cutText` for the name of a copied list, which joins the names of the player
 * and the event.
 */
const NAME_MAX = 60

/**
 * A placing that was parsed, wholly or in part, is fetched as units. Any other status goes
 * straight to the raw text. Errors are returned as text too, so the sheet has something to show in
 * each case.
 */
async function read({ event, placing }: TourneyPlacingWithEvent): Promise<Shown> {
  const { slot, parseStatus } = placing
  if (parseStatus === 'full' || parseStatus === 'partial') {
    const { data, error } = await placingList(event.id, slot)
    return data ? { army: data } : { text: error ?? tr('No list text.') }
  }
  const { data, error } = await placingListRaw(event.id, slot)
  // `||` also passes over an empty text, which `??` would let through as a blank sheet. The error
  // comes next, then the general message.
  return { text: data || (error ?? tr('No list text.')) }
}

/** The list of a top-placed player, which can be read and copied. */
export function TourneyArmyListSheet({
  event,
  placing,
  onClose,
}: TourneyPlacingWithEvent & { onClose: () => void }) {
  // Undefined until the first answer, during which the sheet shows its loading text.
  const [shown, setShown] = useState<Shown>()
  const open = useRef(true)
  const copyList = useCopyList()
  // biome-ignore lint/correctness/useExhaustiveDependencies: run once: each placing gets a new sheet
  usePageEffect(() => {
    // Set again because the ref outlives a cleanup: if the effect is run a second time, the flag
    // would otherwise still be false and the answer would be ignored.
    open.current = true
    void read({ event, placing }).then((list) => {
      if (open.current) setShown(list)
    })
    return () => {
      open.current = false
    }
  }, [])
  // Undefined while loading and whenever a text is shown. After a switch to the original text, the
  // copy button and the note on unmatched units therefore disappear.
  const army = shown && 'army' in shown ? shown.army : undefined
  const tint = placingAccent(placing)
  // Missing counts are taken as 0. With 20 units in total and 18 matched, the note speaks of 2.
  const unmatched = (placing.parseTotal ?? 0) - (placing.parseMatched ?? 0)
  const isPartial = placing.parseStatus === 'partial'

  // Replaces the shown list only if there is a text. Otherwise the units stay in place and a
  // dialog gives the reason.
  async function showOriginal() {
    const { data, error } = await placingListRaw(event.id, placing.slot)
    if (!open.current) return
    if (data) setShown({ text: data })
    else
      confirm({
        title: tr('No Original Text'),
        message: error ?? tr('The source had no list text for this placing.'),
      })
  }
  // Closes the sheet before the copy starts. `lacks` gathers the warnings for the player: the one
  // on loadouts applies to each copy, the one on missing units just to a partly matched list.
  function copy(list: SharedArmy) {
    onClose()
    const lacks = [
      tr(
        'Loadouts open at each datasheet’s default: the list records which weapons were taken, but not the picker state behind them, so check the wargear before you play it.',
      ),
    ]
    if (isPartial)
      lacks.push(
        tr(
          'Some units in this list could not be matched to a datasheet (usually allied units) and are missing from the copy. Use “View original text” for the full list as submitted.',
        ),
      )
    const name = cutText(`${placing.playerName} · ${event.name}`, NAME_MAX)
    copyList(sharedArmyToRoster(list), { prefix: 'tourney', name, lacks })
  }
  return (
    <ArmySheet
      visible
      onClose={onClose}
      sharedArmy={army}
      factionId={placing.factionId}
      tint={tint}
      tintBright={tint}
      playerName={placing.playerName}
      rawText={shown ? ('text' in shown ? shown.text : undefined) : tr('Loading…')}
      note={
        isPartial && army
          ? tr('{v} unit(s) could not be matched to a datasheet and are shown as submitted.', {
              v: unmatched,
            })
          : undefined
      }
      actions={
        <>
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('View original text')}
            accentColor={tint}
            onPress={() => void showOriginal()}
          />
          {army && (
            <AccentButton
              fullWidth
              title={tr('Copy to My Lists')}
              accentColor={tint}
              left={<Icon name="copy" size={16} color={Palette.background} />}
              onPress={() => copy(army)}
            />
          )}
        </>
      }
    />
  )
}
