/*
 * Turns two dice entered by the player into an advance for the caller to store. Their sum selects
 * the bands to list, and each band offers a pill for each raise that it allows, and one for a
 * skill if it has one. A tap passes through the band, which leaves out characteristics already at
 * their maximum, and then through the sheet, which adds the id, time and roll. Nothing is saved or
 * closed here: `onTake` does both, and an empty list of characteristics tells it that the advance
 * raises none.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { tr } from '@/i18n/tr'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { D6Picker } from '@/ui/D6Picker'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { type AdvanceBand, advanceChoices, raisesAllStats } from '../../data/advances'
import { atMax, type NecroProfile, type NecroStat } from '../../data/profile'
import { raisedStatsText } from '../../lists/fighter'
import type { NecroAdvance } from '../../lists/records'

interface AdvanceSheetProps {
  visible: boolean
  profile: NecroProfile
  onClose: () => void
  /** Called with the characteristics to raise, and the advance to record. */
  onTake: (stats: readonly NecroStat[], advance: NecroAdvance) => void
}

/** Lets the player enter a roll for an advance, and choose from what it allows. */
export function AdvanceSheet({ visible, profile, onClose, onTake }: AdvanceSheetProps) {
  const [first, setFirst] = useState<number>()
  const [second, setSecond] = useState<number>()
  // Stays undefined until both dice are chosen, which keeps the bands hidden. With 3 and 4 it is
  // 7. The truthiness test works because a dice has no 0.
  const roll = first && second && first + second
  // The id and time are made at the tap, so each advance taken gets its own, even if the sheet
  // stays mounted between them.
  const take = (stats: readonly NecroStat[], line: string) =>
    onTake(stats, { id: newId('adv'), at: new Date().toISOString(), line, roll })
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="star"
      title={tr('Take an Advance')}
      caption={tr('Roll 2D6: take any choice of your roll or a lower one.')}
    >
      <View style={rowStyles.roomy}>
        <Labelled tone="muted" label={tr('First Dice')}>
          <D6Picker label={tr('First Dice')} value={first} onChange={setFirst} />
        </Labelled>
        <Labelled tone="muted" label={tr('Second Dice')}>
          <D6Picker label={tr('Second Dice')} value={second} onChange={setSecond} />
        </Labelled>
        {roll !== undefined && (
          <Labelled tone="muted" label={tr('Rolled {n}', { n: roll })}>
            {advanceChoices(roll)
              .reverse()
              .map((band) => (
                <Band key={band.from} band={band} profile={profile} onTake={take} />
              ))}
          </Labelled>
        )}
      </View>
    </CrusadeSheet>
  )
}

interface BandProps {
  band: AdvanceBand
  profile: NecroProfile
  onTake: (stats: readonly NecroStat[], line: string) => void
}

function Band({ band, profile, onTake }: BandProps) {
  const { from, to, text, stats = [], skill } = band
  // Each inner list becomes one pill. A band that raises all its characteristics gives one list
  // with all of them; a band with a choice of two gives two lists of one, so two pills. A band
  // without characteristics has just the skill pill, if any.
  const raises = raisesAllStats(band) ? [stats] : stats.map((key) => [key])
  const take = (keys: readonly NecroStat[]) => {
    // In a joint raise, one characteristic may be at its maximum while the other can still rise.
    // Only the second is then raised and named in the recorded line. The pill is disabled when all
    // are at their maximum, so this list isn't empty after a tap; the experience panel would take
    // an empty one for a skill advance.
    const rising = keys.filter((key) => !atMax(key, profile[key]))
    onTake(rising, raisedStatsText(rising))
  }
  return (
    <View style={styles.band}>
      <Text variant="caption" tone="muted">
        {from === to ? from : tr('{from} to {to}', { from, to })}
      </Text>
      <Text variant="bodySm">{tr(text)}</Text>
      <View style={rowStyles.pills}>
        {raises.map((keys) => (
          <Pill
            key={keys.join()}
            on={false}
            label={raisesAllStats(band) ? tr('+1 LD and INT') : raisedStatsText(keys)}
            disabled={keys.every((key) => atMax(key, profile[key]))}
            onPress={() => take(keys)}
          />
        ))}
        {skill && <Pill on={false} label={tr('A Skill')} onPress={() => onTake([], tr(text))} />}
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  band: {
    gap: Spacing.one,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
}))
