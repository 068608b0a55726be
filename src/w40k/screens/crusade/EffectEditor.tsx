/*
 * Edits a custom effect as a controlled form: steps on the characteristics, two kinds of save, and
 * the moments and turn for reminders. Nothing is stored here. Each control builds a whole new
 * effect from the current value and passes it to onChange, so the parent must feed the result back
 * before the next edit, or that edit starts from the old value. The preview beside a stepper is
 * derived from the base statline and the steps, and never becomes part of the effect.
 */
import { type ReactNode, useMemo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { ModelStepper } from '@/ui/ModelStepper'
import { Pill } from '@/ui/Pill'
import { Text } from '@/ui/Text'
import type { EditionId } from '@/w40k/data/records'
import { effectStatPreview } from '@/w40k/lists/crusade/effectTexts'
import type { Statline } from '@/w40k/lists/crusade/unitCard'
import {
  type CustomEffect,
  EFFECT_MOMENTS,
  EFFECT_STATS,
  EFFECT_TURNS,
  type EffectMoment,
  FNP_OFFERS,
  INVULN_OFFERS,
  STEP_LIMIT,
} from '@/w40k/lists/stats/customEffect'
import { ruleBoxStyles } from './RuleBox'

interface EffectEditorProps {
  value: CustomEffect
  onChange: (value: CustomEffect) => void
  /** The unit's characteristics, shown next to the values that the effect would give them. */
  base?: Statline
  edition: EditionId
}

/** Edits what a custom honour or scar does to the datasheet, and when the tracker reminds the player of it. */
export function EffectEditor({ value, onChange, base, edition }: EffectEditorProps) {
  // Any part of an effect may be absent. The defaults serve the display and the building of the
  // next value; opening the editor writes none of them. The 'your' pill can therefore be on while
  // the effect has no turn stored.
  const { stats = {}, invuln, fnp, moments = [], turn = 'your' } = value
  // Maps a characteristic's key to its value after the step. A key that the preview leaves out
  // gives undefined, and its row then shows the base value alone.
  const preview = useMemo(
    () => new Map(effectStatPreview(base, stats, edition).map((step) => [step.key, step.to])),
    [base, stats, edition],
  )
  // Takes the moment out if it is there and appends it otherwise, so pressing a pill never makes a
  // duplicate and the list keeps the order of pressing.
  const toggleMoment = (id: EffectMoment) =>
    onChange({
      ...value,
      moments: moments.includes(id) ? moments.filter((other) => other !== id) : [...moments, id],
    })
  // The choice of turn appears only while a moment other than 'battle' is on. Hiding it doesn't
  // clear the stored turn, so the same pill is on when the row comes back.
  return (
    <>
      <Labelled tone="muted" label={tr('Characteristics')}>
        {EFFECT_STATS.map(({ key, label }) => {
          // Without a base value the row has no caption, only the stepper. The arrow needs a real
          // change: 6 and 7 read "6 → 7", but 6 and 6 just "6".
          const [from, to] = [base?.[key], preview.get(key)]
          return (
            <View key={key} style={ruleBoxStyles.row}>
              <View style={ruleBoxStyles.texts}>
                <Text>{label()}</Text>
                {from && (
                  <Text variant="caption" tone="muted">
                    {to && to !== from ? `${from} → ${to}` : from}
                  </Text>
                )}
              </View>
              <ModelStepper
                small
                min={-STEP_LIMIT}
                max={STEP_LIMIT}
                accessibilityLabel={label()}
                value={stats[key] ?? 0}
                onChange={(step) => onChange({ ...value, stats: { ...stats, [key]: step } })}
              />
            </View>
          )
        })}
      </Labelled>
      <Saves
        label={tr('Invulnerable Save')}
        offers={INVULN_OFFERS}
        chosen={invuln}
        onChoose={(next) => onChange({ ...value, invuln: next })}
      />
      <Saves
        label={tr('Feel No Pain')}
        offers={FNP_OFFERS}
        chosen={fnp}
        onChoose={(next) => onChange({ ...value, fnp: next })}
      />
      <Pills label={tr('Reminders')}>
        {EFFECT_MOMENTS.map(({ id, label }) => (
          <Pill key={id} label={label()} on={moments.includes(id)} onPress={() => toggleMoment(id)} />
        ))}
      </Pills>
      {moments.some((id) => id !== 'battle') && (
        <View style={styles.pills}>
          {EFFECT_TURNS.map(({ id, label }) => (
            <Pill
              key={id}
              label={label()}
              on={turn === id}
              onPress={() => onChange({ ...value, turn: id })}
            />
          ))}
        </View>
      )}
    </>
  )
}

const Pills = ({ label, children }: { label: string; children: ReactNode }) => (
  <Labelled tone="muted" label={label}>
    <View style={styles.pills}>{children}</View>
  </Labelled>
)

interface SavesProps {
  label: string
  offers: readonly number[]
  chosen?: number
  onChoose: (value: number | undefined) => void
}

/**
 * No save is stored as undefined, so None is on both for an effect that never had one and for one
 * that was cleared. An offer of 5 reads "5+".
 */
const Saves = ({ label, offers, chosen, onChoose }: SavesProps) => (
  <Pills label={label}>
    <Pill label={tr('None')} on={chosen === undefined} onPress={() => onChoose(undefined)} />
    {offers.map((save) => (
      <Pill key={save} label={`${save}+`} on={save === chosen} onPress={() => onChoose(save)} />
    ))}
  </Pills>
)

const styles = themedSheet(() => ({ pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } }))
