import { memo } from 'react'
import { View } from 'react-native'
import { tg, tgRule } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import type { ThreatSituation } from '@/prefs/threatMemory'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { FieldButton } from '@/ui/FieldButton'
import { Panel } from '@/ui/Panel'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { useStableCallback } from '@/ui/useStableCallback'
import type { PressHandlers } from '@/ui/wayTo'
import { getFactionData } from '@/w40k/data/registry'
import { unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { compositionAndSizeOf, tierMakeupLabel, tierOrder } from '@/w40k/lists/loadout/unitSizes'
import { enhancementBearer } from '@/w40k/lists/stats/bearer'
import { toggleCustomFx } from '@/w40k/threat/customFx'
import { sideStatBlocks, sideWeaponBuff } from '@/w40k/threat/display'
import { type EffectToggle, tapStratToggle } from '@/w40k/threat/offers'
import type { ThreatPhase } from '@/w40k/threat/records'
import type { ThreatRun } from '@/w40k/threat/run'
import { pickShown, type ResolvedSide, type SideUnit } from '@/w40k/threat/sides'
import { toggleWeaponProfile } from '@/w40k/threat/state'
import { CompositionEditor } from '../editor/loadout/CompositionEditor'
import { ArtHeader } from './ArtHeader'
import { Drawer } from './Drawer'
import { FavouriteTargets } from './FavouriteTargets'
import {
  detachmentsOfSide,
  factionOfSide,
  listOfSide,
  type PickerKind,
  pickerForNextChoice,
  type SideInfo,
} from './options'
import {
  DP_LIMIT,
  detachmentPointsUsed,
  type SideSetupPatch,
  type SituationFlag,
  sideUnitSizePatch,
  sideUnitSourcePatch,
} from './patches'
import { StatRows } from './StatRows'
import { AttackerSituation, DefenderSituation, ModifierSwitches, RuleSwitches } from './Switches'
import { SwitchGroup } from './SwitchGroup'
import { joinedWithDots, modelsText, pointsText } from './texts'
import { WeaponRow } from './WeaponRow'

export type AttackRole = 'attacker' | 'defender'

/** Callbacks to the page. They stay the same, so that a card only re-renders when its own data changes. */
export interface CardActions {
  patch: (who: AttackRole, fields: SideSetupPatch) => void
  flag: (flag: SituationFlag) => void
  ask: (who: AttackRole, kind: PickerKind) => PressHandlers
  /** Shows the rule behind a switch. */
  showRule: (toggle: EffectToggle) => void
}

interface SideCardProps {
  who: AttackRole
  /** Number of the attacker, if there are several. */
  number?: number
  asked: SideInfo
  run: ThreatRun | null
  phase: ThreatPhase
  situation: ThreatSituation
  /** Whether each side is restricted to its list. */
  locked: boolean
  /** False while the page opens, when only the top of each card is rendered. */
  complete: boolean
  actions: CardActions
}

/** One side of the attack: its unit, and everything that can be switched on for it. */
export const SideCard = memo(function SideCard(props: SideCardProps) {
  const { who, number, asked, run, locked, complete, actions } = props
  const { setup, resolved } = asked
  const attacks = who === 'attacker'
  const onPatch = (fields: SideSetupPatch) => actions.patch(who, fields)
  const wayTo = (kind: PickerKind) => actions.ask(who, kind)
  const role = number ? tr('Attacker {n}', { n: number }) : attacks ? tr('Attacker') : tr('Defender')
  const models = !attacks && run ? run.defenderModels : resolved ? modelsOf(resolved) : 0
  return (
    <Panel accent padded={false} testID={who}>
      <ArtHeader
        factionId={factionOfSide(asked)}
        attacks={attacks}
        role={role}
        {...titleOf(asked, models)}
        dim={!resolved}
        {...wayTo(pickerForNextChoice(asked, locked))}
      />
      <View style={styles.body}>
        {!attacks && !locked && (
          <FavouriteTargets
            setup={setup}
            unit={resolved?.unit.name}
            size={resolved && resolved.unit.pricing.length > 1 ? models : undefined}
            onPick={onPatch}
          />
        )}
        <Source asked={asked} locked={locked} onPatch={onPatch} wayTo={wayTo} />
        {resolved && complete && <UnitParts {...props} {...{ resolved, attacks, onPatch, wayTo }} />}
      </View>
    </Panel>
  )
})

const unitModels = ({ unit, entry }: SideUnit): number => compositionAndSizeOf(unit, entry).size || 1
const modelsOf = ({ side }: ResolvedSide): number =>
  side.force.units.reduce((sum, unit) => sum + unitModels(unit), 0)

function titleOf(asked: SideInfo, models: number): { title: string; subtitle: string } {
  const { setup, resolved, edition } = asked
  const faction = getFactionData(edition, factionOfSide(asked) ?? '')
  const list = listOfSide(asked)
  if (resolved) {
    const { roster, units } = resolved.side.force
    const members = units.slice(1)
    const points = units.reduce((sum, { entry }) => sum + unitPointsInRoster(roster, entry), 0)
    const names = members.map(({ entry }) => tg(entry.name)).join(', ')
    return {
      title: tg(resolved.unit.name),
      subtitle: joinedWithDots([
        names ? tr('with {join}', { join: names }) : tg(faction?.name ?? ''),
        modelsText(models),
        points > 0 && pointsText(points),
      ]),
    }
  }
  if (setup.source === 'roster') {
    return list
      ? { title: tr('Choose a Unit'), subtitle: tg(list.name) }
      : { title: tr('Choose a List'), subtitle: tr('Pick from your saved lists') }
  }
  return faction
    ? { title: tr('Choose a Unit'), subtitle: tg(faction.name) }
    : { title: tr('Choose a Faction'), subtitle: tr('Pick a faction') }
}

const SOURCES = [
  { value: 'build', label: trk('Build') },
  { value: 'roster', label: trk('List') },
] as const

interface Choosing {
  onPatch: (patch: SideSetupPatch) => void
  wayTo: (kind: PickerKind) => PressHandlers
}

type SourceProps = Pick<SideCardProps, 'asked' | 'locked'> & Choosing

/** Chooses the unit, from a list or from a faction, and its size. */
function Source({ asked, locked, onPatch, wayTo }: SourceProps) {
  useThemeRepaint()
  const { setup, resolved, edition } = asked
  const own = resolved?.side.force.units[0]
  const tiers = own?.unit.pricing ?? []
  const listed = setup.source === 'roster'
  const from = listed ? listOfSide(asked)?.name : getFactionData(edition, setup.factionId ?? '')?.name
  return (
    <>
      {!locked && (
        <Segments
          options={SOURCES.map(({ value, label }) => ({ value, label: tr(label) }))}
          value={setup.source}
          onChange={(source) => onPatch(sideUnitSourcePatch(source))}
        />
      )}
      <View style={styles.fields}>
        <FieldButton
          name={listed ? tr('List') : tr('Faction')}
          label={from === undefined ? tr('Choose') : tg(from)}
          lines={2}
          placeholder={from === undefined}
          {...(!locked && wayTo(listed ? 'list' : 'faction'))}
          style={styles.field}
        />
        <FieldButton
          name={tr('Unit')}
          label={resolved ? tg(resolved.unit.name) : tr('Choose')}
          lines={3}
          placeholder={!resolved}
          disabled={from === undefined}
          {...wayTo(listed ? 'listUnit' : 'sheet')}
          style={styles.field}
        />
      </View>
      {own && tiers.length > 1 && (
        <View style={styles.size}>
          <Text variant="caption" tone="muted">
            {tr('Size')}
          </Text>
          <View style={styles.field}>
            <Segments
              options={tierOrder(tiers).map((index) => ({
                value: String(index),
                label: tierMakeupLabel(own.unit, tiers[index]),
              }))}
              value={String(own.entry.tierIndex)}
              onChange={(index) => onPatch(sideUnitSizePatch(Number(index)))}
            />
          </View>
        </View>
      )}
    </>
  )
}

/** The characteristics, weapons and rules of the chosen unit. */
function UnitParts(props: SideCardProps & Choosing & { resolved: ResolvedSide; attacks: boolean }) {
  const { attacks, asked, resolved, run, phase, situation, actions, onPatch, wayTo } = props
  const { setup } = asked
  const { side, unit } = resolved
  const { offered, chosen, enhancements } = detachmentsOfSide(asked)
  const toggles = (attacks ? run?.attackerToggles : run?.defenderToggles) ?? []
  const modifiers = (attacks ? run?.attackerCustom : run?.defenderCustom) ?? []
  const blocks = (attacks ? run?.attackerStats : run?.defenderStats) ?? sideStatBlocks(side)
  const pick = pickShown(side)

  const named = (name: string) => toggles.find((row) => row.name === name)
  const toggle = useStableCallback((name: string) => {
    const tapped = named(name)
    if (tapped) onPatch({ activeStrats: [...tapStratToggle(setup.activeStrats, tapped, toggles)] })
  })
  const modify = useStableCallback((key: string) =>
    onPatch({ customFx: toggleCustomFx(setup.customFx, key) }),
  )
  const flag = useStableCallback((name: string) => actions.flag(name as SituationFlag))
  const showRule = useStableCallback((name: string) => {
    const held = named(name)
    if (held) actions.showRule(held)
  })

  return (
    <>
      <StatRows blocks={blocks} unit={unit.name} />
      <View style={styles.fields}>
        <FieldButton
          name={tr('Detachments · {dpUsed}/{DP_LIMIT} DP', {
            dpUsed: detachmentPointsUsed(chosen, offered),
            DP_LIMIT,
          })}
          label={chosen.map(tg).join(', ') || tr('Choose')}
          lines={3}
          placeholder={!chosen.length}
          {...wayTo('detachment')}
          style={styles.field}
        />
        {enhancements.length > 0 && (
          <FieldButton
            name={tr('Enhancement')}
            label={pick ? tgRule(pick) : tr('None')}
            lines={2}
            placeholder={!pick}
            {...wayTo('enhancement')}
            style={styles.field}
          />
        )}
      </View>
      {unit.composition && (
        <Drawer
          label={tr('Loadout')}
          open={setup.showLoadout}
          onToggle={() => onPatch({ showLoadout: !setup.showLoadout })}
        >
          {() => <Loadout resolved={resolved} onPatch={onPatch} />}
        </Drawer>
      )}
      {attacks && run && run.profiles.length > 0 && <Weapons run={run} setup={setup} onPatch={onPatch} />}
      {attacks ? (
        <AttackerSituation situation={situation} phase={phase} run={run} onFlag={flag} />
      ) : (
        <DefenderSituation situation={situation} run={run} onFlag={flag} />
      )}
      <RuleSwitches toggles={toggles} onToggle={toggle} onShowRule={showRule} />
      <ModifierSwitches toggles={modifiers} onToggle={modify} />
    </>
  )
}

function Loadout({
  resolved: { side },
  onPatch,
}: {
  resolved: ResolvedSide
  onPatch: (patch: SideSetupPatch) => void
}) {
  const { unit, entry } = side.force.units[0]
  const { composition, size } = compositionAndSizeOf(unit, entry)
  if (!composition) return null
  return (
    <CompositionEditor
      datasheet={unit}
      composition={composition}
      size={size}
      comp={entry.comp}
      buff={sideWeaponBuff(side)}
      bearer={enhancementBearer(unit, entry)?.model}
      onChange={(comp) => onPatch({ comp })}
    />
  )
}

type WeaponsProps = Pick<Choosing, 'onPatch'> & { run: ThreatRun; setup: SideInfo['setup'] }

function Weapons({ run: { profiles }, setup, onPatch }: WeaponsProps) {
  const press = useStableCallback((name: string) => {
    const known = profiles.map(({ input, baseName, enabled }) => ({ name: input.name, baseName, enabled }))
    const tapped = known.find((profile) => profile.name === name)
    if (tapped) onPatch(toggleWeaponProfile(setup, tapped, known))
  })
  return (
    <SwitchGroup
      column
      label={tr('Weapons')}
      trailing={tr('{count} of {profilesCount} active', {
        count: profiles.filter(({ enabled }) => enabled).length,
        profilesCount: profiles.length,
      })}
    >
      {profiles.map((profile) => (
        <WeaponRow key={profile.input.name} profile={profile} onPress={press} />
      ))}
    </SwitchGroup>
  )
}

const styles = themedSheet(() => ({
  body: { gap: Spacing.three, padding: Spacing.three },
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  field: { flex: 1, minWidth: 130 },
  size: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
}))
