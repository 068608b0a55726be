import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import type { HH3Allegiance, HH3Data, HH3OathSystem, HH3SubFactionSystem } from '../../data/records'
import { primaryDetachmentDefs, swapPrimaryDetachment } from '../../lists/detachments'
import { detachmentName, slotsInWords } from '../../lists/editorRows'
import { detachmentOf } from '../../lists/force'
import {
  allegianceOnlyText,
  asksForLegions,
  designationsFor,
  detSubFaction,
  oathNamed,
  oathSystemFor,
  oathSystemForLegion,
  ritePackageFor,
  ritePackagesFor,
  setDesignation,
  setDetOathChoice,
  setDetOathLegion,
  setDetOaths,
  setDetSubFaction,
  setOathChoice,
  setOathLegion,
  setOaths,
  setRitePackage,
  setSubFaction,
  subFactionChooserFor,
  subFactionFor,
  subFactionsOf,
  toggledWithLimit,
} from '../../lists/muster'
import { detachmentDef } from '../../lists/pack'
import { type HH3Detachment, type HH3Roster, PRIMARY_DETACHMENT_KEY } from '../../lists/records'
import { maxSubFactions } from '../../lists/swornOaths'
import { askBeforeLosingUnits } from '../editor/questions'
import { PickRow } from '../PickRow'
import { ChoicePanel } from './ChoicePanel'
import { OathPanel } from './OathPanel'

interface MusterProps {
  data: HH3Data
  force: HH3Roster
  onChange: (change: (force: HH3Roster) => HH3Roster) => void
}

/** The choices of the army and its contingents, such as rites, oaths and sub-factions. */
export function MusterPicks(props: MusterProps) {
  const { data, force } = props
  const ownOaths = oathSystemFor(data, force)
  const ownSubFactions = subFactionFor(data, force)
  return (
    <>
      <Primaries {...props} />
      <Rites {...props} />
      {ownOaths && <ArmyOaths {...props} system={ownOaths} />}
      {force.detachments.map((detachment) => {
        const allied = detachmentDef(data, detachment.defId)?.kind === 'allied'
        const system = allied ? oathSystemForLegion(data, detachment.legion) : undefined
        return system && <AlliedOaths key={detachment.key} {...props} system={system} ally={detachment} />
      })}
      {ownSubFactions && (
        <SubFactions
          system={ownSubFactions}
          title={tg(ownSubFactions.label)}
          unchosen={tr('Units print {placeholder} until the army swears to one.', {
            placeholder: ownSubFactions.placeholder,
          })}
          side={force.allegiance}
          chosen={subFactionsOf(force)}
          max={maxSubFactions(data, force, ownSubFactions)}
          onChoose={(change) => props.onChange((now) => setSubFaction(now, ...change(subFactionsOf(now))))}
        />
      )}
      {force.detachments.map((detachment) => (
        <ContingentSubFactions key={detachment.key} {...props} detachment={detachment} />
      ))}
      <Designations {...props} />
    </>
  )
}

/** The choice of the primary detachment. Asks first if units are in slots that the new one lacks. */
function Primaries({ data, force }: MusterProps) {
  const defs = primaryDetachmentDefs(data, force)
  if (defs.length < 2) return null
  const current = detachmentOf(force, PRIMARY_DETACHMENT_KEY)?.defId
  return (
    <ChoicePanel
      title={tr('Primary Detachment')}
      count={defs.length}
      chosen={defs.filter(({ id }) => id === current).map(({ name }) => tg(name))}
    >
      {defs.map((def) => (
        <PickRow
          key={def.id}
          single
          label={tg(def.name)}
          caption={[slotsInWords(def), def.terms && tg(def.terms.effect)].filter(Boolean).join('\n')}
          chosen={def.id === current}
          onPress={() => askBeforeLosingUnits(force, (now) => swapPrimaryDetachment(data, now, def.id))}
        />
      ))}
    </ChoicePanel>
  )
}

function Rites({ data, force, onChange }: MusterProps) {
  const rites = ritePackagesFor(data, force)
  if (!rites.length) return null
  const current = ritePackageFor(force)
  return (
    <ChoicePanel
      title={tr('Rite Of War')}
      note={tr(
        "The Legion rules the army fights under. The standard rules are every army's default; the corrupted rite is a traitor's oath.",
      )}
      count={rites.length}
      chosen={rites.filter(({ pkg }) => pkg === current).map(({ name }) => name)}
    >
      {rites.map(({ pkg, name, rules, blocked }) => {
        const chosen = pkg === current
        return (
          <PickRow
            key={pkg}
            single
            label={name}
            caption={(!chosen && blocked) || rules.join(' · ')}
            chosen={chosen}
            blocked={!chosen && blocked !== undefined}
            onPress={() => onChange((now) => setRitePackage(now, pkg === 'hereticus' ? pkg : undefined))}
          />
        )
      })}
    </ChoicePanel>
  )
}

function countingNote(system: HH3OathSystem, swornCount: number, max: number): string {
  const note = tg(system.note ?? '')
  return asksForLegions(system)
    ? `${note} ${tr('{n} of {limit}', { n: swornCount, limit: max })}`
    : tr('{note} {swornCount} of {max} sworn.', { note, swornCount, max }).trim()
}

const asksForArmoury = (system: HH3OathSystem, oaths: readonly string[]) =>
  oaths.some((name) => oathNamed(system, name)?.needsLegion)

function ArmyOaths({ force, system, onChange }: MusterProps & { system: HH3OathSystem }) {
  const max = system.max ?? Number.POSITIVE_INFINITY
  const swornCount = force.oaths?.length ?? 0
  return (
    <OathPanel
      system={system}
      sworn={force}
      max={max}
      title={system.label}
      note={system.max === undefined ? tg(system.note ?? '') : countingNote(system, swornCount, max)}
      swear={(change) =>
        onChange((now) => {
          const oaths = change(now.oaths ?? [])
          const next = setOaths(now, [...oaths])
          return asksForArmoury(system, oaths) ? next : setOathLegion(next)
        })
      }
      nameLegion={(legion) => onChange((now) => setOathLegion(now, legion))}
      choose={(oath, choice) => onChange((now) => setOathChoice(now, oath, choice))}
    />
  )
}

function AlliedOaths({
  system,
  ally,
  onChange,
}: MusterProps & { system: HH3OathSystem; ally: HH3Detachment }) {
  const { key } = ally
  const max = system.alliedMax ?? 1
  const allySwornCount = ally.oaths?.length ?? 0
  return (
    <OathPanel
      system={system}
      sworn={ally}
      max={max}
      title={tr('{label} · Allied Warband', { label: system.label })}
      note={
        asksForLegions(system)
          ? countingNote(system, allySwornCount, max)
          : tr(
              'The allied contingent swears its own: up to {v}, shared with its linked detachments. {allySwornCount} of {max} sworn.',
              { v: trn(max, 'one Oath', '{n} Oaths'), allySwornCount, max },
            )
      }
      swear={(change) =>
        onChange((now) => {
          const oaths = change(now.detachments.find((detachment) => detachment.key === key)?.oaths ?? [])
          const next = setDetOaths(now, key, [...oaths])
          return asksForArmoury(system, oaths) ? next : setDetOathLegion(next, key)
        })
      }
      nameLegion={(legion) => onChange((now) => setDetOathLegion(now, key, legion))}
      choose={(oath, choice) => onChange((now) => setDetOathChoice(now, key, oath, choice))}
    />
  )
}

interface SubFactionsProps {
  system: HH3SubFactionSystem
  title: string
  /** Caption of the "Not chosen" row. */
  unchosen: string
  side: HH3Allegiance
  chosen: readonly string[]
  max: number
  /** Changes the latest choice, so that two quick taps both count. */
  onChoose: (change: (now: readonly string[]) => readonly string[]) => void
}

const SubFactions = ({ system, title, unchosen, side, chosen, max, onChoose }: SubFactionsProps) => (
  <ChoicePanel title={title} note={tg(system.note ?? '')} count={system.options.length + 1} chosen={chosen}>
    <PickRow
      single
      label={tr('Not chosen')}
      caption={unchosen}
      chosen={!chosen.length}
      onPress={() => onChoose(() => [])}
    />
    {system.options.map(({ name, effect, allegiance = side, unlocksDetachment }) => {
      const isOfOtherSide = allegiance !== side && !chosen.includes(name)
      return (
        <PickRow
          key={name}
          single={max === 1}
          label={name}
          caption={isOfOtherSide ? allegianceOnlyText(allegiance) : tg(effect)}
          tags={[unlocksDetachment && tr('Unlocks {unlocksDetachment}', { unlocksDetachment })]}
          chosen={chosen.includes(name)}
          blocked={isOfOtherSide}
          onPress={() => onChoose((now) => toggledWithLimit(now, name, max))}
        />
      )
    })}
  </ChoicePanel>
)

/** The sub-factions of a contingent from another army list. */
function ContingentSubFactions({
  data,
  force,
  detachment,
  onChange,
}: MusterProps & { detachment: HH3Detachment }) {
  const { system, subFactions } = detSubFaction(data, force, detachment)
  const { key } = detachment
  if (subFactionChooserFor(data, force, detachment) !== detachment) return null
  const name = detachmentName(data, detachment)
  if (!system || system === subFactionFor(data, force)) {
    // Sub-factions picked before the contingent's units were replaced by those of another army list. They can only be
    // cleared now.
    const held = subFactionsOf(detachment)
    return held.length ? (
      <ChoicePanel title={name} count={1} chosen={held}>
        <PickRow
          chosen
          label={held.join(' · ')}
          onPress={() => onChange((now) => setDetSubFaction(now, key))}
        />
      </ChoicePanel>
    ) : null
  }
  return (
    <SubFactions
      system={system}
      title={`${tg(system.label)} · ${name}`}
      unchosen={tr('Units print {placeholder} until this contingent swears to one.', {
        placeholder: system.placeholder,
      })}
      side={force.allegiance}
      chosen={subFactions}
      max={maxSubFactions(data, force, system, detachment)}
      onChoose={(change) =>
        onChange((now) => setDetSubFaction(now, key, ...change(subFactionsOf(detachmentOf(now, key) ?? {}))))
      }
    />
  )
}

function Designations({ data, force, onChange }: MusterProps) {
  const designations = designationsFor(data, force)
  if (!designations.length) return null
  const current = force.designation
  const choose = (name?: string) => onChange((now) => setDesignation(now, name))
  return (
    <ChoicePanel
      title={tr('Legiones Auxilia Designation')}
      note={tr('The patron legion this cohort serves. It decides which advanced reaction the army deals.')}
      count={designations.length + 1}
      chosen={current === undefined ? [] : [current]}
    >
      <PickRow
        single
        label={tr('Undesignated')}
        caption={tr('The cohort deals its own three reactions and no designation card.')}
        chosen={current === undefined}
        onPress={() => choose()}
      />
      {designations.map(({ name, card, lost }) => (
        <PickRow
          key={name}
          single
          label={name}
          caption={
            lost ? tr('Deals {card} in place of {lost}', { card, lost }) : tr('Deals {card}', { card })
          }
          chosen={name === current}
          onPress={() => choose(name === current ? undefined : name)}
        />
      ))}
    </ChoicePanel>
  )
}
