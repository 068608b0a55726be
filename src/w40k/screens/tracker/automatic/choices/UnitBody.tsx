/*
 * Turns a card's question about units into rows to tap. The stored string is parsed into positions
 * in the army list, matched against the units that can still be picked, and written back as a JSON
 * array through `onStore`. If no unit can be picked, the string is edited as plain text instead,
 * in a field that delays its writes.
 */
import { useRef, useState } from 'react'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import {
  livingChoiceOptions,
  parseUnitChoice,
  unitChoiceFreeText,
  unitChoiceOptions,
} from '@/w40k/battle/rules/choices/cardChoices'
import type { CardChoice } from '@/w40k/data/secondaryCards'
import type { TrackerView } from '../../view'

export interface CardChoiceBodyProps {
  choice: CardChoice
  side: Side
  view: TrackerView
  accent: string
  /** The choice in its stored form. */
  value: string | undefined
  onStore: (value: string) => void
  onClose: () => void
}

/** The units that can be picked for the card's choice. */
export function usePickableUnits(listed: Side, picked?: readonly number[]) {
  const { choiceUnits, markableUnits } = useBattleEngine(({ choiceUnits, markableUnits }) => ({
    choiceUnits,
    markableUnits,
  }))
  const units = choiceUnits[listed]
  const options = unitChoiceOptions(units)
  return { units, options, living: livingChoiceOptions(options, units, markableUnits, listed, picked) }
}

/** The side whose units can be chosen for the card. */
export const sideToChooseFrom = ({ choice, side }: Pick<CardChoiceBodyProps, 'choice' | 'side'>): Side =>
  choice.from === 'owner' ? side : flip(side)

/** Lets the player pick units from the army list, or type a unit's name if there are none to pick. */
export function UnitBody(props: CardChoiceBodyProps) {
  const { choice, view, accent, value, onStore, onClose } = props
  const picked = parseUnitChoice(value)
  const listed = sideToChooseFrom(props)
  const { living } = usePickableUnits(listed, picked)
  if (!living.length) {
    const note =
      listed === 'me'
        ? tr('Your army list has no units. Type the unit’s name instead.')
        : tr('Import {oppName}’s army to pick from a list, or type the unit’s name.', {
            oppName: view.opponentName,
          })
    return <UnitNameField note={note} value={unitChoiceFreeText(value)} onStore={onStore} />
  }
  // Without a count there is no limit: 0 leads neither to the single choice below nor to the
  // fading.
  const { count = 0 } = choice
  return living.map(({ label, index, group }) => {
    const selected = group.some((place) => picked.includes(place))
    const pick = () => {
      // A single choice replaces the stored one and closes the sheet, so tapping the selected row
      // stores it again instead of clearing it.
      if (count === 1) {
        onStore(JSON.stringify([index]))
        return onClose()
      }
      // A row can stand for several positions. With `picked` [0, 3], tapping a row whose group is
      // [2, 3] leaves [0]. Both branches build a new array, so sorting in place doesn't touch
      // `picked`.
      const next = selected ? picked.filter((place) => !group.includes(place)) : [...picked, index]
      onStore(JSON.stringify(next.sort((a, b) => a - b)))
    }
    const faded = count > 1 && !selected && picked.length >= count
    return (
      <ChoiceRow key={index} accent={accent} selected={selected} onPress={pick} style={faded && FADED}>
        <Text style={WIDE}>{tg(label)}</Text>
        <ChoiceCheck on={selected} accent={accent} />
      </ChoiceRow>
    )
  })
}

const TYPING_PAUSE_MS = 700

/** Stores the text only when typing pauses or the field closes, because each write is one undo step of the battle. */
export function UnitNameField({
  note,
  value = '',
  onStore,
}: {
  note: string
  value?: string
  onStore: (text: string) => void
}) {
  const [text, setText] = useState(value)
  // Refreshed on every render, so that the one `store` function made below reads the current text
  // and callback.
  const latest = useRef({ text, stored: value, onStore })
  latest.current.text = text
  latest.current.onStore = onStore
  const [store] = useState(() => () => {
    const { text, stored, onStore } = latest.current
    // The timer and the closing of the field can both call this; comparing with the last stored
    // text prevents a second, identical undo step.
    if (text === stored) return
    latest.current.stored = text
    onStore(text)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each typed letter restarts the timer
  usePageEffect(() => {
    const timer = setTimeout(store, TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [text, store])
  // The cleanup is `store` itself: it saves letters typed in the last 700 ms, whose timer was
  // cleared.
  usePageEffect(() => store, [store])
  return (
    <>
      <Text variant="caption" tone="secondary">
        {note}
      </Text>
      <TextField
        placeholder={tr('Unit name')}
        accessibilityLabel={tr('Unit name')}
        value={text}
        onChangeText={setText}
      />
    </>
  )
}

const WIDE = { flex: 1 }
const FADED = { opacity: 0.5 }
