/*
 * Lets a player claim, change or give up the prime advantage of one unit, and pick the role of the
 * extra slot that some advantages add. The choices come from the list rules, which also give the
 * reason why one is blocked. Every change goes through `askBeforeLosingUnits`, as another
 * advantage or role can remove slots that units already fill. The panel keeps no copy of the
 * choice: what it shows is read from the fill.
 */
import { Fragment } from 'react'
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { HH3Data, HH3PrimeAdvantage, HH3Unit } from '../../data/records'
import { primeAdvantageChoices, setFillAdvantage, setFillAdvantageRole } from '../../lists/advantages'
import { advantageNamed } from '../../lists/pack'
import type { HH3Detachment, HH3Fill, HH3Roster } from '../../lists/records'
import { grantRoleChoices, isInPrimeSlot, slotChoiceOf } from '../../lists/slots'
import { askBeforeLosingUnits } from '../editor/questions'
import { PickRow } from '../PickRow'

interface AdvantageProps {
  data: HH3Data
  force: HH3Roster
  detachment: HH3Detachment
  fill: HH3Fill
  unit: HH3Unit
}

/** Panel for choosing the prime advantage of a unit in a prime slot. */
export function AdvantagePanel({ data, force, detachment, fill, unit }: AdvantageProps) {
  useThemeRepaint()
  const { slotKey, advantage: held } = fill
  // Undefined gives the advantage up. The edit receives the roster as `now` and finds the unit by
  // detachment key and slot key, rather than altering the `fill` held by this render.
  const claim = (name: string | undefined) =>
    askBeforeLosingUnits(force, (now) => setFillAdvantage(now, detachment.key, slotKey, name))
  const advantage = advantageNamed(data, held)
  // True while the held advantage adds a slot whose role is still open. The panel then starts
  // expanded, because the advantage gives nothing until that role is chosen.
  const asksForRole = !!advantage && !!slotChoiceOf(advantage) && !fill.advantageRole
  // If the slot is no longer prime, the unit's advantage can only be given up.
  const isPrime = isInPrimeSlot(data, force, detachment, fill)
  // Outside a prime slot the filter leaves just the held advantage, or nothing if none is held.
  // The row for no advantage is drawn separately and so remains available.
  const choices = primeAdvantageChoices({ data, force, detachment, fill, unit }).filter(
    ({ advantage: { name } }) => isPrime || name === held,
  )
  return (
    <Panel
      accent
      collapsible
      // Collapsed, since the list is long, and players mostly come here for a unit's wargear.
      defaultCollapsed={!asksForRole}
      title={tr('Prime Advantage')}
      collapsedSummary={
        <Text variant="subheading" tone={held ? 'accent' : 'muted'}>
          {held ? tg(held) : tr('No Advantage')}
        </Text>
      }
    >
      <View style={styles.rows}>
        <Text variant="bodySm" tone="secondary">
          {tr('A unit filling a prime slot may claim one advantage.')}
        </Text>
        <PickRow single label={tr('No Advantage')} chosen={!held} onPress={() => claim(undefined)} />
        {choices.map(({ advantage, blocked }) => {
          const { name, description, unlocksDetachment } = advantage
          const chosen = name === held
          // The held advantage is never barred, even if the rules now block it; otherwise its row
          // could not be pressed to give it up. For a barred row the reason replaces the
          // description.
          const barred = !chosen && blocked !== undefined
          return (
            <Fragment key={name}>
              <PickRow
                single
                label={tg(name)}
                caption={barred ? blocked : tg(description ?? '')}
                tags={[
                  unlocksDetachment && tr('Unlocks {unlocksDetachment}', { unlocksDetachment }),
                  slotChoiceOf(advantage) && tr('Adds a slot you choose'),
                ]}
                chosen={chosen}
                blocked={barred}
                onPress={() => claim(chosen ? undefined : name)}
              />
              {/* Shown below the advantage's row, so that the row stays under the player's finger. */}
              {chosen && slotChoiceOf(advantage) && (
                <AddedSlot
                  data={data}
                  force={force}
                  detKey={detachment.key}
                  fill={fill}
                  advantage={advantage}
                />
              )}
            </Fragment>
          )
        })}
      </View>
    </Panel>
  )
}

/**
 * Takes the detachment's key instead of the detachment, since the key is all that the edit needs.
 */
interface AddedSlotProps extends Pick<AdvantageProps, 'data' | 'force' | 'fill'> {
  detKey: string
  advantage: HH3PrimeAdvantage
}

/** Chooses the role of the slot that some advantages add. */
function AddedSlot({ data, force, detKey, fill, advantage }: AddedSlotProps) {
  const { slotKey, advantageRole } = fill
  // Pressing the chosen role again passes undefined and leaves the role open. The advantage itself
  // stays, but the extra slot is gone until another role is picked, so this too may have to ask
  // about units.
  const choose = (role: string | undefined) =>
    askBeforeLosingUnits(force, (now) => setFillAdvantageRole(now, detKey, slotKey, role))
  return (
    <Labelled label={tr('The Slot It Adds')}>
      <Text variant="caption" tone={advantageRole ? 'secondary' : 'warning'}>
        {advantageRole
          ? tr('This detachment gains one extra {advantageRole} slot.', { advantageRole })
          : tr('Choose the role of the extra slot. Until you do, the detachment gains nothing.')}
      </Text>
      <View style={styles.chips}>
        {grantRoleChoices(data, force, advantage).map((role) => (
          <Chip
            key={role}
            small
            role="radio"
            label={role}
            on={role === advantageRole}
            onPress={() => choose(role === advantageRole ? undefined : role)}
          />
        ))}
      </View>
    </Labelled>
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.two },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
