/*
 * Adds a Battle Scar to a unit, either from the table or in the player's own words. The table part
 * holds no choice itself: it reports names to its owner, which lets the settling of a battle use
 * it as well. The sheet keeps the table choice and the written draft side by side, and the pills
 * decide which of them counts. Cancelling forgets the draft, while merely closing leaves it for
 * the next time.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useDraft } from '@/account/useDraft'
import { tr, trc } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Pill } from '@/ui/Pill'
import { BATTLE_SCARS } from '@/w40k/data/crusadeTables'
import { rollScar } from '@/w40k/lists/crusade/cards'
import type { UnitCard } from '@/w40k/lists/crusade/unitCard'
import { type CustomRule, EMPTY_CUSTOM_RULE, NewCustomRule } from './CustomRule'
import { RollButton } from './RollButton'
import { RuleChoice, takenRuleLabel } from './RuleChoice'

interface ScarTableProps {
  /** The names of the unit's scars. */
  held: readonly string[]
  pick?: string
  onPick: (name: string) => void
}

/** Rolls a scar, or lets the player choose it. */
export function ScarTable({ held, pick, onPick }: ScarTableProps) {
  // The roll picks its result at once, so the button finds the name in `picked` and shows it.
  // Choosing another row later hides the rolled text. If `rollScar` gives nothing, the earlier
  // choice stays and the empty list shows no result.
  const roll = () => {
    const rolled = rollScar(held)
    if (rolled) onPick(rolled.name)
    return rolled ? [rolled] : []
  }
  return (
    <>
      <RollButton title={tr('Roll a D6')} picked={[pick]} onRoll={roll} />
      {BATTLE_SCARS.map((rule) => (
        <RuleChoice
          key={rule.name}
          rule={rule}
          picked={rule.name === pick}
          held={takenRuleLabel(held.includes(rule.name))}
          onPick={() => onPick(rule.name)}
        />
      ))}
    </>
  )
}

interface ScarSheetProps {
  unitId: string
  card: UnitCard
  onTake: (scar: CustomRule) => void
  onClose: () => void
}

/** Gives the unit a Battle Scar that is rolled, picked or written by hand. */
export function ScarSheet({ unitId, card, onTake, onClose }: ScarSheetProps) {
  const draft = useDraft(`scar ${unitId}`, EMPTY_CUSTOM_RULE)
  // Read on the first render only: a draft already begun opens the written form, and after that
  // the pills decide.
  const [byHand, setByHand] = useState(draft.begun)
  const [pick, setPick] = useState<string>()
  // With nothing picked the name is empty, which keeps the Add button disabled.
  const scar = byHand ? draft.form : { name: pick ?? '' }
  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      onCancel={() => {
        draft.forget()
        onClose()
      }}
      eyebrow={tr('BATTLE SCAR')}
      icon="skull"
      title={tr('Add Battle Scar')}
      caption={tr(
        'A failed Out of Action test leaves one. Roll a D6, or choose. Each costs the unit 1 Crusade point.',
      )}
      primary={{
        title: tr('Add'),
        disabled: !scar.name.trim(),
        // A scar from the table leaves a written draft untouched. Closing the sheet is up to the
        // owner of `onTake`.
        onPress: () => {
          if (byHand) draft.forget()
          onTake(scar)
        },
      }}
    >
      <View style={styles.pills}>
        <Pill label={trc('dice', 'Table')} on={!byHand} onPress={() => setByHand(false)} />
        <Pill label={tr('Written by Hand')} on={byHand} onPress={() => setByHand(true)} />
      </View>
      {byHand ? (
        <NewCustomRule draft={draft} nameLabel={tr('Scar name')} ruleLabel={tr('Scar rule')} card={card} />
      ) : (
        <ScarTable held={card.card.scars.map(({ name }) => name)} pick={pick} onPick={setPick} />
      )}
    </CrusadeSheet>
  )
}

const styles = themedSheet(() => ({ pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } }))
