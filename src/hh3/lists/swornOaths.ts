/*
 * Turns the sub-factions and oaths stored on a force and its detachments into translated messages
 * about choices that break the list's rules. The two exported checks work alike: they look at the
 * force first, then at the detachments in their stored order, and join the results, so an empty
 * array means nothing to report. Both hand a set of choices and the system that governs it to a
 * shared helper, and report separately when choices exist but no system does. Oath sets also go
 * through the Legion armoury check. Nothing is stored or changed here.
 */
import { joinWithColon, tr, trn } from '@/i18n/tr'
import type { HH3Data, HH3OathSystem, HH3SubFactionSystem } from '../data/records'
import {
  allegianceOnlyText,
  asksForLegions,
  detSubFaction,
  oathChoiceOf,
  oathLabel,
  oathNamed,
  oathSystemFor,
  oathSystemForLegion,
  subFactionFor,
  subFactionsOf,
} from './muster'
import { detachmentDef } from './pack'
import type { HH3Detachment, HH3Roster, HH3SwornOaths } from './records'
import { armyHasUnit } from './rulesInEffect'

// Checks the sub-factions and oaths that an army and its contingents have chosen.

const nameOf = (data: HH3Data, { defId }: HH3Detachment) => detachmentDef(data, defId)?.name ?? defId

/** How many sub-factions can be chosen: 2 if the army has the unit that allows a second one, otherwise 1. */
export const maxSubFactions = (
  data: HH3Data,
  force: HH3Roster,
  { secondWith }: HH3SubFactionSystem,
  detachment?: HH3Detachment,
): number => (secondWith && armyHasUnit(data, force, detachment, secondWith) ? 2 : 1)

export function subFactionIssues(data: HH3Data, force: HH3Roster): string[] {
  const ofChosen = (chosen: readonly string[], system: HH3SubFactionSystem, detachment?: HH3Detachment) => {
    const unlisted = chosen
      .filter((name) => !system.options.some((option) => option.name === name))
      .map((subFaction) => tr('{subFaction} is not a printed {label}', { subFaction, label: system.label }))
    // Going through the system's options, not the chosen names, gives one message per option even
    // if its name was chosen twice. Options without an allegiance suit every army.
    const ofOthers = system.options.flatMap(({ name, allegiance }) =>
      allegiance && allegiance !== force.allegiance && chosen.includes(name)
        ? [joinWithColon(name, allegianceOnlyText(allegiance))]
        : [],
    )
    // Takes the first name past the limit. For A and B, a limit of 1 leaves B; a limit of 2 leaves
    // undefined, and so no message.
    const [name] = chosen.slice(maxSubFactions(data, force, system, detachment))
    const armyRequires = system.secondWith
    const alone =
      name && armyRequires ? [tr('{name} needs {armyRequires} in the army', { name, armyRequires })] : []
    return [...unlisted, ...ofOthers, ...alone]
  }
  const own = subFactionFor(data, force)
  const ofForce = own
    ? ofChosen(subFactionsOf(force), own)
    : subFactionsOf(force).length
      ? [tr('this army list has no sub-faction to choose')]
      : []
  const ofDetachments = force.detachments.flatMap((detachment) => {
    const chosen = subFactionsOf(detachment)
    // Must come before the system is looked at: a contingent whose list has no sub-factions is
    // only reported if it has chosen one.
    if (!chosen.length) return []
    const { system } = detSubFaction(data, force, detachment)
    return system
      ? ofChosen(chosen, system, detachment)
      : [tr("{v}: this contingent's list has no sub-faction to choose", { v: nameOf(data, detachment) })]
  })
  return [...ofForce, ...ofDetachments]
}

/** Checks a set of oaths. `where` names the allied detachment in the messages. It is empty for the main army. */
function swornSetIssues(system: HH3OathSystem, sworn: HH3SwornOaths, max: number, where: string): string[] {
  const { oaths = [], oathLegion, oathChoices = {} } = sworn
  const { label, min = 0 } = system
  // Falls back to the stored name, so that messages can also name an oath that the system doesn't
  // have.
  const labelOf = (name: string) => {
    const oath = oathNamed(system, name)
    return oath ? oathLabel(oath) : name
  }
  const unprinted = oaths
    .filter((name) => !oathNamed(system, name))
    .map((o) => tr('{o} is not a printed Oath of Moment', { o }))

  const choices = oaths.flatMap((name) => {
    const offered = oathNamed(system, name)?.choices
    if (!offered?.length) return []
    const o = labelOf(name)
    const pick = oathChoiceOf(oathChoices, name)
    if (!pick) {
      const join = offered.join(tr(' or '))
      return [tr('{where}{o} asks the detachment to choose {join}', { where, o, join })]
    }
    return offered.includes(pick) ? [] : [tr('{pick} is not a choice {o} offers', { pick, o })]
  })
  // Catches choices whose oath is no longer in the list, which the loop over sworn oaths above
  // can't see.
  const unsworn = Object.keys(oathChoices)
    .filter((name) => !oaths.includes(name))
    .map((name) => tr('{where}a choice is recorded for {o}, which is not sworn', { where, o: labelOf(name) }))

  const twice =
    new Set(oaths).size < oaths.length ? [tr('{where}an Oath of Moment may be sworn once', { where })] : []
  const tooFew =
    oaths.length < min ? [where + tr('{name}: at least {lo} required', { name: label, lo: min })] : []
  // A function, so that the text is built only once the limit is exceeded. The limit may be
  // infinite, which is no number to put into a message.
  const most = () =>
    asksForLegions(system)
      ? where + tr('{name}: at most {max}', { name: label, max })
      : trn(
          max,
          '{where}at most {n} Oath of Moment may be sworn',
          '{where}at most {n} Oaths of Moment may be sworn',
          { where },
        )
  const tooMany = oaths.length > max ? [most()] : []

  // If two oaths exclude each other, report this only once.
  const excluded = oaths.flatMap((name) =>
    (oathNamed(system, name)?.excludes ?? [])
      .filter((other) => oaths.includes(other) && name < other)
      .map((other) => tr('{o} cannot be sworn with {x}', { o: labelOf(name), x: labelOf(other) })),
  )
  return [
    ...unprinted,
    ...choices,
    ...unsworn,
    ...twice,
    ...tooFew,
    ...tooMany,
    ...excluded,
    ...armouryIssues(system, oaths, oathLegion, where),
  ]
}

/**
 * Gives at most one message. The first sworn oath that needs a Legion decides which Legions are
 * allowed; later ones aren't consulted.
 */
function armouryIssues(
  system: HH3OathSystem,
  oaths: readonly string[],
  oathLegion: string | undefined,
  where: string,
): string[] {
  const opener = oaths.map((name) => oathNamed(system, name)).find((oath) => oath?.needsLegion)
  if (!opener) {
    return oathLegion ? [tr('{where}a Legion armoury is named but no sworn Oath uses one', { where })] : []
  }
  if (!oathLegion) {
    return [tr('{v} names a Legion; choose whose armoury the warband kept', { v: oathLabel(opener) })]
  }
  // An oath without a list of Legions accepts none, because the missing list counts as a failed
  // match.
  return opener.legions?.includes(oathLegion)
    ? []
    : [tr('{oathLegion} is not a Legion the pin lets Panoply of Old name', { oathLegion })]
}

export function oathIssues(data: HH3Data, force: HH3Roster): string[] {
  const own = oathSystemFor(data, force)
  // Without a printed maximum the main army has no upper limit, whereas an allied detachment falls
  // back to 1.
  const ofForce = own
    ? swornSetIssues(own, force, own.max ?? Number.POSITIVE_INFINITY, '')
    : force.oaths?.length
      ? [tr('this army list has no Oaths of Moment to swear')]
      : []
  const ofDetachments = force.detachments.flatMap((detachment) => {
    const isAllied = detachmentDef(data, detachment.defId)?.kind === 'allied'
    const system = isAllied ? oathSystemForLegion(data, detachment.legion) : undefined
    // A minimum keeps an allied detachment without oaths in the check: with a minimum of 1 and
    // nothing sworn, it still gets the "at least 1 required" message.
    if (!detachment.oaths?.length && !detachment.oathLegion && !system?.min) return []
    const name = nameOf(data, detachment)
    if (!isAllied) return [tr('{v}: only an allied detachment swears its own Oaths of Moment', { v: name })]
    return system
      ? swornSetIssues(system, detachment, system.alliedMax ?? 1, joinWithColon(name, ''))
      : [tr("{name}: this contingent's list has no Oaths of Moment to swear", { name })]
  })
  return [...ofForce, ...ofDetachments]
}
