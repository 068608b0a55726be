import { View, type ViewStyle } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { UnitFactLines, UnitRow } from '@/lists/UnitRow'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { CollapsibleGroup } from '@/ui/Collapsible'
import { MatchHint } from '@/ui/SearchField'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { fromSourcesLabel, type SpawnedUnitRef, sourcesLabel } from '@/w40k/datasheets/spawnedUnits'
import { asPrinted, unitStatRows, unitStatSummary } from '@/w40k/datasheets/statRows'
import { StatChip } from './StatChip'

/** The key by which screens remember whether the group is open. */
export const ADDED_IN_BATTLE_KEY = trk('Added In Battle')

type Variant = 'editor' | 'list' | 'sheet'

interface AddedInBattleGroupProps {
  references: readonly SpawnedUnitRef[]
  variant: 'editor' | 'list'
  open: boolean
  onToggle: () => void
  wayOf: (reference: SpawnedUnitRef) => PressHandlers
  /** Key of the unit whose datasheet is shown beside the list. */
  activeKey?: string
  /** Why each unit matched the search, by its key. */
  hints?: ReadonlyMap<string, string>
}

/** Group of the units that a list can create during a battle, shown after its own units. */
export function AddedInBattleGroup(props: AddedInBattleGroupProps) {
  const { references, variant, open, onToggle, wayOf, activeKey, hints } = props
  if (!references.length) return null
  return (
    <CollapsibleGroup
      label={tr(ADDED_IN_BATTLE_KEY)}
      count={references.length}
      open={open}
      onToggle={onToggle}
    >
      {references.map((reference) => (
        <AddedInBattleRow
          key={reference.key}
          reference={reference}
          variant={variant}
          hint={hints?.get(reference.key)}
          active={reference.key === activeKey}
          {...wayOf(reference)}
        />
      ))}
    </CollapsibleGroup>
  )
}

interface Tints {
  /** Colours of the army's faction; default to those of the page. */
  tint?: string
  tintBright?: string
}

interface AddedInBattleRowProps extends Tints, Partial<PressHandlers> {
  reference: SpawnedUnitRef
  variant: Variant
  hint?: string
  active?: boolean
}

export function AddedInBattleRow(props: AddedInBattleRowProps) {
  const { reference, variant, hint, active = false, onPress, onPressIn } = props
  const { faction } = useFactionTheme()
  const { tint = faction.accent, tintBright = faction.accentBright } = props
  const { data, sources } = reference
  const sheet = variant === 'sheet'
  const lit = { borderColor: faction.accent, backgroundColor: hexToRgba(faction.accent, 0.1) }

  const frame = (pressed: boolean): ViewStyle => {
    if (sheet) {
      return pressed
        ? { borderColor: hexToRgba(tint, 0.6), backgroundColor: hexToRgba(tint, 0.1) }
        : { borderColor: hexToRgba(tint, 0.22) }
    }
    if (active) return lit
    if (!pressed) return {}
    return {
      backgroundColor: Palette.surfaceHigh,
      ...(variant === 'list' && { borderColor: faction.accent }),
    }
  }

  return (
    <UnitRow
      label={tr('{unit}, added in battle from {sources}, no points', {
        unit: tg(data.name),
        sources: sourcesLabel(sources),
      })}
      name={data.name}
      points={0}
      rail={sheet ? { width: 3, backgroundColor: tint } : { width: 4, backgroundColor: faction.accent }}
      frame={frame}
      pointsColor={sheet ? tintBright : faction.accent}
      chevron={variant === 'editor'}
      onPress={onPress}
      onPressIn={onPressIn}
    >
      {sheet ? <StatChips reference={reference} tint={tint} /> : <MatchHint hint={hint} />}
      {variant === 'list' && <UnitFactLines text={unitStatSummary(asPrinted(data))} />}
      {sources.length > 0 && (
        <Text variant="caption" tone="secondary" numberOfLines={2}>
          {fromSourcesLabel(sources)}
        </Text>
      )}
    </UnitRow>
  )
}

/** A unit that the running battle has created. */
export interface SpawnedUnit {
  id: string
  name: string
  fromName: string
  round: number
}

/** The row of a unit that was created during the running battle. */
export function SpawnedUnitRow({ unit, ...props }: Tints & Partial<PressHandlers> & { unit: SpawnedUnit }) {
  const { faction } = useFactionTheme()
  const { tint = faction.accent, tintBright = faction.accentBright, ...way } = props
  const values = { name: tg(unit.name), round: unit.round, from: tg(unit.fromName) }
  return (
    <UnitRow
      label={tr('{name}, spawned in round {round} from {from}', values)}
      name={unit.name}
      points={0}
      rail={{ width: 4, backgroundColor: tint }}
      frame={(pressed) => ({ borderColor: hexToRgba(tint, 0.35), opacity: pressed ? 0.75 : 1 })}
      pointsColor={tintBright}
      chevron
      {...way}
    >
      <Text variant="caption" tone="muted">
        {tr('Spawned in round {round} · from {from}', values)}
      </Text>
    </UnitRow>
  )
}

function StatChips({ reference, tint }: { reference: SpawnedUnitRef; tint: string }) {
  const rows = unitStatRows(asPrinted(reference.data))
  return rows.map(({ label, parts }) => (
    <View key={`${label} ${parts}`} style={styles.chips}>
      {rows.length > 1 && label && <StatChip strong text={label} tint={tint} />}
      {parts.map((part) => (
        <StatChip key={part} text={part} tint={tint} />
      ))}
    </View>
  ))
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one, marginVertical: 2 },
}))
