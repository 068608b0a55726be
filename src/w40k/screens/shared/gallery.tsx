/*
 * Maps section keys to components that show controls with sample data. The samples defined here
 * play the part of the parent: they keep the value in local state and feed it back, so the
 * controls respond to taps. Two of them depend on data from outside, the unit registry and the
 * active roster, and show less if it is absent. The remaining sections are imported from other
 * galleries.
 */
import { useState } from 'react'
import { CenterChooser } from '@/community/CenterChooser'
import type { GeoLocation } from '@/community/places'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Text } from '@/ui/Text'
import type { BattleCrusade } from '@/w40k/battle/records'
import { Boards } from '@/w40k/boards/gallery'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import { getUnit } from '@/w40k/data/registry'
import { Keywords, Profiles, RulesTextSamples } from '@/w40k/datasheets/gallery'
import type { SpawnedUnitRef } from '@/w40k/datasheets/spawnedUnits'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { ArmySamples } from '../army/gallery'
import { CrusadePanel } from '../setup/CrusadePanel'
import { LinkedBattleSamples } from '../tracker/gallery'
import { AddedInBattleGroup, AddedInBattleRow, SpawnedUnitRow } from './AddedInBattle'
import { CodexViewPicker } from './CodexViewPicker'
import { ModelCount } from './ModelCount'
import { UseToggle } from './UseToggle'

/** Samples for the gallery of components. */
export const W40K_GALLERY_SECTIONS = {
  'added-in-battle': AddedInBattle,
  armies: ArmySamples,
  'codex-view': CodexView,
  'crusade-setup': CrusadeSetup,
  'centre-chooser': Centre,
  'model-count': Models,
  'use-toggle': UseToggles,
  boards: Boards,
  'battle-links': LinkedBattleSamples,
  profiles: Profiles,
  rules: RulesTextSamples,
  keywords: Keywords,
}

/**
 * Returns a list of one or no entries so that the caller can spread it. A unit the registry
 * doesn't have for this edition just drops out of the sample.
 */
function reference(factionId: string, unitId: string, name: string): SpawnedUnitRef[] {
  const data = getUnit(PRESENT_EDITION, factionId, unitId)
  if (!data) return []
  // The display name also stands in as the unit id of the source, so "Biovores" fills both fields.
  const source = { kind: 'unit', factionId, unitId: name, name, ability: '', uids: [] } as const
  // Serves as React key and as the mark of the active row, so it must differ between references.
  // For the Spore Mines it ends in "tyranids/spore-mines".
  const key = `${PRESENT_EDITION}:${factionId}/${unitId}`
  return [
    {
      key,
      edition: PRESENT_EDITION,
      factionId,
      unitId,
      data,
      relation: 'creates',
      sources: [{ ...source, uids: [] }],
    },
  ]
}

function AddedInBattle() {
  const [open, setOpen] = useState(true)
  // Holds the key of the row tapped last, whichever variant it was tapped in. The text at the end
  // prints it, or "none" before the first tap.
  const [active, setActive] = useState<string>()
  const references = [
    ...reference('tyranids', 'spore-mines', 'Biovores'),
    ...reference('death-guard', 'poxwalkers', 'Shamblerot Vectorium'),
  ]
  // Both variants get the same state, so folding one group folds the other too.
  const group = { references, open, onToggle: () => setOpen(!open), activeKey: active }
  return (
    <>
      <AddedInBattleGroup
        {...group}
        variant="list"
        wayOf={({ key }) => ({ onPress: () => setActive(key) })}
      />
      <AddedInBattleGroup
        {...group}
        variant="editor"
        wayOf={({ key }) => ({ onPress: () => setActive(key) })}
      />
      {references.map((row) => (
        <AddedInBattleRow key={row.key} variant="sheet" reference={row} onPress={() => setActive(row.key)} />
      ))}
      <SpawnedUnitRow unit={{ id: '1', name: 'Spore Mines', fromName: 'Biovores', round: 2 }} />
      <Text>{active ?? 'none'}</Text>
    </>
  )
}

function CodexView() {
  const [view, setView] = useState<'all' | 'codex' | 'current'>('all')
  return <CodexViewPicker label="Codex: Orks" view={view} onChange={setView} />
}

function Centre() {
  const [place, setPlace] = useState<GeoLocation>()
  // Picking a place replaces the chooser with the raw result; the chooser returns only when the
  // sample is mounted again.
  return place ? <Text>{JSON.stringify(place)}</Text> : <CenterChooser onPick={setPlace} />
}

function CrusadeSetup() {
  const [value, setValue] = useState<BattleCrusade>({ forceId: 'l', agendas: [], blessings: [], points: 30 })
  const army = useRosters((state) => state.activeRoster)
  // This return has to stay below the hooks, which React needs to run in the same order on every
  // render.
  if (!army) return <Text>No active list</Text>
  // A shallow copy under another name, so the roster in the store keeps its own name.
  const force = { ...army, name: 'The Long War' }
  return (
    <CrusadePanel setup={{ force, army }} value={value} onChange={setValue} linked={false} locked={false} />
  )
}

function Models() {
  // Starts at 4 of 5 so that there is room to lose a model as well as to restore one. The second
  // sample is fixed at 0 and passes no callbacks.
  const [left, setLeft] = useState(4)
  return (
    <>
      <ModelCount
        left={left}
        total={5}
        label="Intercessor Squad"
        onLose={() => setLeft(left - 1)}
        onRestore={() => setLeft(left + 1)}
      />
      <ModelCount left={0} total={5} label="Hellblaster Squad" />
    </>
  )
}

function UseToggles() {
  const { accent } = useFactionTheme().faction
  const [used, setUsed] = useState(false)
  // Shared by both samples, but only the first follows the state, going from "MARK USED" to "USED
  // - TAP TO RESTORE". The second is fixed as used without the right to write, so it reads "USED
  // THIS ROUND".
  const toggle = { name: 'Finest Hour', accent, onPress: () => setUsed(!used) }
  return (
    <>
      <UseToggle {...toggle} used={used} writes per="battle" />
      <UseToggle {...toggle} used writes={false} per="round" />
    </>
  )
}
