/*
 * Works out and shows what the chosen attackers do on average to one defender. The screen waits
 * for the data pack, then `Simulator` derives everything from a single `HH3ThreatState`: units and
 * weapon are looked up, turned into attacker and defender profiles, and handed to `resolveAttack`,
 * whose result feeds the summary bar and the result panel. Panels and sheets never alter the state
 * themselves; they send edits back through `change`. That state lives in a module variable as well
 * as in React state, so it outlasts the screen.
 */
import { useLocalSearchParams } from 'expo-router'
import { useCallback, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { getHH3Banner } from '@/theme/hh3Banners'
import { ThemeScope } from '@/theme/ThemeProvider'
import { FactionBanner } from '@/ui/FactionBanner'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { AddAttackerButton } from '@/ui/simulator/AttackerRow'
import { SummaryBar } from '@/ui/simulator/SummaryBar'
import { SwapSides } from '@/ui/simulator/SwapSides'
import { Text } from '@/ui/Text'
import { useHH3Data } from '../../data/pack'
import type { HH3Data } from '../../data/records'
import { resolveAttack } from '../../threat/resolver'
import { chosenUnit, chosenWeapon, hh3VolleyFor, resolveHH3Sequence } from '../../threat/sequence'
import {
  BLANK_HH3_THREAT,
  type HH3ThreatState,
  hh3AddAttacker,
  hh3AttackerSlots,
  hh3EditAttacker,
  hh3MoveAttacker,
  hh3RemoveAttacker,
  hh3SwapSides,
  hh3WithAttacker,
} from '../../threat/state'
import { collectHH3DefenderModels, hh3AttackerFrom, hh3DefenderFrom } from '../../threat/weapons'
import { HH3DataState } from '../DataState'
import { useHH3Theme } from '../useHH3Theme'
import { Attackers } from './Attackers'
import { ResultPanel, summaryOf } from './ResultPanel'
import { AttackerPanel, type AttackRole, DefenderPanel, type PickerKind, SidePicker } from './SidePanels'
import { SituationPanel } from './SituationPanel'

/** Shows what Horus Heresy units do to another unit on average. */
export function HH3ThreatScreen() {
  const { f, u, p } = useLocalSearchParams<Record<'f' | 'u' | 'p', string>>()
  const { data, ...load } = useHH3Data()
  // `Simulator` is mounted only once the data is there, so its hooks can look units up without
  // handling a missing pack.
  if (data) return <Simulator data={data} faction={f} unitId={u} provenances={p} />
  return (
    <Screen>
      <Banner />
      <HH3DataState {...load} />
    </Screen>
  )
}

const Banner = ({ faction }: { faction?: string }) => (
  <FactionBanner
    compact
    overline={tr('Horus Heresy')}
    title={tr('Threat Range')}
    image={getHH3Banner(faction)}
  />
)

/** The state in which the player left the screen, kept until the app is closed. */
let last: HH3ThreatState = BLANK_HH3_THREAT

/**
 * Edits are functions of the current state rather than finished states, so that a callback made
 * during an older render still builds on the newest values.
 */
type ChangeState = (edit: (now: HH3ThreatState) => HH3ThreatState) => void

/** The unit for which the page was opened, and the provenances or oaths of its army, separated by commas. */
interface OpenedUnit {
  faction?: string
  unitId?: string
  provenances?: string
}

/** The simulator's state. If the page was opened for a unit, that unit attacks. */
function useThreatState({ faction, unitId, provenances }: OpenedUnit): [HH3ThreatState, ChangeState] {
  // Leaves the state untouched unless both faction and unit are given. Provenances arrive as one
  // string: 'a,b' becomes ['a', 'b'], while a missing parameter stays undefined.
  const opened = (now: HH3ThreatState) =>
    faction && unitId ? hh3WithAttacker(now, faction, unitId, provenances?.split(',')) : now
  // The initialiser also writes to `last`, because `change` computes each edit from `last`.
  // Without that, the first edit would drop the unit for which the page was opened.
  const [state, setState] = useState(() => {
    last = opened(last)
    return last
  })
  // Applies the edit to `last` and not to the rendered state, so two edits made before the next
  // render add up instead of the second overwriting the first. The empty dependency list keeps the
  // function's identity the same between renders.
  const change = useCallback<ChangeState>((edit) => {
    last = edit(last)
    setState(last)
  }, [])
  const first = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: run only when another unit is opened
  usePageEffect(() => {
    // Skips the first run, since the initialiser above has already applied the opened unit. Later
    // runs handle the same mounted screen being opened for another unit.
    if (!first.current) change(opened)
    first.current = false
  }, [faction, unitId, provenances])
  return [state, change]
}

interface SimulatorProps extends OpenedUnit {
  data: HH3Data
}

function Simulator({ data, ...opened }: SimulatorProps) {
  const [state, change] = useThreatState(opened)
  // A question names the side and the thing to choose in one string, such as 'attacker weapon'. It
  // is split at the space again when the sheet is drawn.
  const picker = useSheetController<`${AttackRole} ${PickerKind}`>()
  const { atk, def, toggles } = state
  const attackerTheme = useHH3Theme(atk.faction)
  const defenderTheme = useHH3Theme(def.faction)

  const unit = chosenUnit(data, atk)
  const weapon = chosenWeapon(unit, atk.weaponKey)
  const target = chosenUnit(data, def)
  const models = target ? collectHH3DefenderModels(target) : []
  // The stored name may be unset or match no model of this unit. The choice then falls to the
  // first model with a statline, and failing that to the first model. With no target the list is
  // empty and the model undefined.
  const model =
    models.find(({ name }) => name === def.modelName) ?? models.find(({ statline }) => statline) ?? models[0]
  const { facing, cover, models: size } = def
  const attacker = useMemo(() => hh3AttackerFrom(weapon, atk.models), [weapon, atk.models])
  const defender = useMemo(() => hh3DefenderFrom(model, facing, cover, size), [model, facing, cover, size])
  // The chain yields undefined until there is a weapon, an attacker profile and a defender
  // profile. The summary bar and result panel depend on this value, so the prompt takes their
  // place until then.
  const result = useMemo(
    () => weapon && attacker && defender && resolveAttack(attacker, weapon.mode, defender, toggles),
    [weapon, attacker, defender, toggles],
  )

  // Holds the attackers in order, and the volleys below keep that order, so row positions can
  // serve directly as the indexes for editing, removing and moving. `atkAt` counts from zero; the
  // panel shows it plus one.
  const slots = hh3AttackerSlots(state)
  const several = slots.length > 1
  const volleys = slots.map((slot) => ({ ...hh3VolleyFor(data, slot), faction: slot.atk.faction }))
  // The combined outcome is worked out only for two or more attackers with a defender. A single
  // attacker is fully covered by `result`.
  const sequence =
    several && defender
      ? resolveHH3Sequence(
          volleys.map(({ volley }) => volley),
          defender,
        )
      : undefined
  const vehicle = defender?.kind === 'vehicle'
  // A weapon is chosen and its bearer is a vehicle, yet no attacker profile came out of it. The
  // panel then explains this instead of asking for a choice that was already made.
  const unarmed = !attacker && weapon?.bearer.vehicle !== undefined
  const title = [weapon?.label, unit?.name].map((name) => name && tg(name)).join(' · ')
  const against = model?.name ?? target?.name
  // Merges the fields into the state as it is when the call happens, leaving the other attacker
  // fields alone. `changeDefender` does the same for the other side.
  const changeAttacker = (fields: Partial<HH3ThreatState['atk']>) =>
    change((now) => ({ ...now, atk: { ...now.atk, ...fields } }))
  const changeDefender = (fields: Partial<HH3ThreatState['def']>) =>
    change((now) => ({ ...now, def: { ...now.def, ...fields } }))

  return (
    <ThemeScope theme={attackerTheme}>
      <Screen
        stickyHeader={
          <View style={rowStyles.column}>
            <Banner faction={atk.faction} />
            {result && <SummaryBar figures={summaryOf(result, vehicle)} />}
          </View>
        }
        overlays={
          <SheetHost of={picker}>
            {(question, isOpen) => {
              // The cast holds because no role and no picker kind contains a space, so the split
              // gives exactly two parts.
              const [who, asked] = question.split(' ') as [AttackRole, PickerKind]
              return (
                <ThemeScope theme={who === 'defender' ? defenderTheme : attackerTheme}>
                  <SidePicker
                    visible={isOpen}
                    who={who}
                    asked={asked}
                    data={data}
                    state={state}
                    onClose={picker.close}
                    onAttacker={changeAttacker}
                    onDefender={changeDefender}
                  />
                </ThemeScope>
              )
            }}
          </SheetHost>
        }
      >
        {result ? (
          <ResultPanel
            result={result}
            vehicle={vehicle}
            title={`${title}${against ? tr('  vs  {v}', { v: tg(against) }) : ''}`}
          />
        ) : (
          <Panel>
            <Text tone="secondary">
              {unarmed
                ? tr('A vehicle profile cannot make melee attacks. Choose a ranged weapon.')
                : tr('Choose an attacking unit and weapon, then a defender.')}
            </Text>
          </Panel>
        )}
        {several && (
          <Attackers
            rows={volleys}
            sequence={sequence}
            editing={state.atkAt}
            onEdit={(at) => change((now) => hh3EditAttacker(now, at))}
            onRemove={(at) => change((now) => hh3RemoveAttacker(now, at))}
            onEarlier={(at) => change((now) => hh3MoveAttacker(now, at, at - 1))}
          />
        )}
        <AttackerPanel
          data={data}
          number={several ? state.atkAt + 1 : undefined}
          side={atk}
          unit={unit}
          weapon={weapon}
          wayToAsk={(asked) => picker.way(`attacker ${asked}`)}
          onChange={changeAttacker}
        />
        <AddAttackerButton
          count={slots.length}
          onPress={() => {
            // The attacker is added before the sheet opens, because the picker reads and edits
            // `atk`. In the opposite order the sheet would open on the state from before the
            // addition.
            change(hh3AddAttacker)
            picker.way('attacker unit').onPress()
          }}
        />
        <SwapSides
          left={attackerTheme.accent}
          right={defenderTheme.accent}
          onSwap={() => change(hh3SwapSides)}
        />
        <ThemeScope theme={defenderTheme}>
          <DefenderPanel
            data={data}
            side={def}
            unit={target}
            models={models}
            model={model}
            wayToAsk={(asked) => picker.way(`defender ${asked}`)}
            onChange={changeDefender}
          />
        </ThemeScope>
        {weapon && (
          <SituationPanel
            mode={weapon.mode}
            toggles={toggles}
            defender={defender}
            onChange={(fields) => change((now) => ({ ...now, toggles: { ...now.toggles, ...fields } }))}
          />
        )}
      </Screen>
    </ThemeScope>
  )
}
