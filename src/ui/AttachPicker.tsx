import { StyleSheet, View } from 'react-native'
import { tg } from '@/i18n/content'
import { gearLine } from '@/i18n/gearNames'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceBox } from './ChoiceBox'
import { Icon } from './Icon'
import { Labelled } from './Labelled'
import { Text } from './Text'

/** A unit that may be chosen. */
export interface AttachOption {
  uid: string
  name: string
  upgrade?: string
  /**
   * Shown below the name to tell units apart: wargear such as "5× Bolt rifle", but also nicknames and attached units.
   */
  weapons?: readonly string[]
}

/** A suitable unit that can't take this attachment now, and why. */
export interface AttachRefusal {
  uid: string
  name: string
  why: string
}

interface AttachPickerProps {
  label: string
  options: readonly AttachOption[]
  attachedUid?: string | null
  /** Whether the unit may also fight alone. */
  allowSolo?: boolean
  /**
   * Whether the unit must join another one for the army to be legal. It can still be left unattached, with a warning.
   */
  support?: boolean
  /** Advice for a player who has nothing to choose from. */
  advice?: string | null
  /** Names of suitable units that can't take this attachment now. */
  fullNames?: readonly string[]
  fullWhy?: string | null
  refused?: readonly AttachRefusal[]
  /** Called without a uid to leave the unit unattached. */
  onChange: (uid: string | undefined) => void
}

/** Chooses the unit that a leader, a support or a joining unit fights with. */
export function AttachPicker(props: AttachPickerProps) {
  const { label, options, attachedUid, allowSolo, support, advice, onChange } = props
  const { fullNames = [], refused = [] } = props
  const { accent } = useFactionTheme().faction
  const detached = !attachedUid
  const nothingFits = options.length === 0
  return (
    <Labelled label={label}>
      {options.map(({ uid, name, upgrade, weapons }) => {
        const chosen = uid === attachedUid
        return (
          <ChoiceBox key={uid} on={chosen} onPress={() => onChange(uid)}>
            <View style={styles.line}>
              <Text
                variant="bodySm"
                color={chosen ? accent : undefined}
                numberOfLines={1}
                style={styles.name}
              >
                {tg(name)}
              </Text>
              {upgrade ? (
                <Text variant="label" tone="muted" numberOfLines={1} style={styles.upgrade}>
                  {tg(upgrade)}
                </Text>
              ) : null}
              {chosen && <Icon name="check" size={13} color={accent} />}
            </View>
            {weapons?.length ? (
              <Text variant="caption" tone="muted" numberOfLines={2}>
                {gearLine(weapons)}
              </Text>
            ) : null}
          </ChoiceBox>
        )
      })}
      {refused.map(({ uid, name, why }) => (
        <View key={uid} accessible accessibilityState={{ disabled: true }} style={styles.refused}>
          <Text variant="bodySm" tone="muted" numberOfLines={1}>
            {tg(name)}
          </Text>
          <Text variant="caption" tone="muted">
            {why}
          </Text>
        </View>
      ))}
      {nothingFits && fullNames.length > 0 && (
        <Text variant="caption" tone="muted">
          {props.fullWhy || fullText(fullNames)}
        </Text>
      )}
      {nothingFits && fullNames.length === 0 && advice ? (
        <Text variant="caption" tone="muted">
          {advice}
        </Text>
      ) : null}
      {allowSolo && (
        <ChoiceBox on={detached} onPress={() => onChange(undefined)}>
          <Text variant="bodySm" tone="secondary" color={detached ? accent : undefined}>
            {tr('Fight alone')}
          </Text>
        </ChoiceBox>
      )}
      {support && (
        <ChoiceBox on={detached} colour={Palette.danger} onPress={() => onChange(undefined)}>
          <Text variant="bodySm" tone={detached ? 'danger' : 'secondary'}>
            {tr('Leave unattached')}
          </Text>
          <Text variant="caption" tone="muted">
            {tr('Stays in the list, but the army isn’t legal until it joins a unit.')}
          </Text>
        </ChoiceBox>
      )}
    </Labelled>
  )
}

function fullText(names: readonly string[]): string {
  return trn(
    names.length,
    '{join} already has as many units attached as it can take.',
    '{join} already have as many units attached as they can take.',
    { join: names.slice(0, 3).map(tg).join(', ') },
  )
}

const styles = themedSheet(() => ({
  refused: {
    minHeight: 44,
    justifyContent: 'center',
    gap: 2,
    paddingVertical: Spacing.two,
    paddingHorizontal: Spacing.twoAndHalf,
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.line,
  },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
  upgrade: { flexShrink: 1 },
}))
