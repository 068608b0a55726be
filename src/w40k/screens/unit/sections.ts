/*
 * Decides which sections a datasheet has. `SECTIONS` pairs each section's label with a test of
 * whether it has anything to show, and `sectionsWithContent` runs these tests in the order the
 * caller gives. The tests only read the sheet, so they don't depend on each other's order. Labels
 * are returned untranslated.
 */
import { trk } from '@/i18n/tr'
import type { SheetSection } from '@/ui/arrange/sheetLayout'
import { editionRules } from '@/w40k/lists/playRules'
import { isCrusadeList } from '@/w40k/lists/rules/openPlay'
import { unitUpdateLines } from '../update/updateView'
import {
  firstMemberSheet,
  forceRuleRows,
  isAsPrinted,
  leadableUnitNames,
  ownAbilityRows,
  ruleRefs,
  type ShownDatasheet,
  wargearOptionsOf,
} from './sheet'

interface Section {
  /** In English, to be translated with `tr`. */
  label: string
  /** Whether the section has anything to show for the unit. */
  present: (sheet: ShownDatasheet) => boolean
}

/**
 * Shared by "Leading" and "Can lead", which exclude each other: a character with a squad shows
 * whom it leads, one without shows whom it could lead.
 */
const leadsSomeone = (sheet: ShownDatasheet) => {
  const { bodyguard, led } = firstMemberSheet(sheet)
  return !sheet.view.family && bodyguard !== undefined && led !== undefined
}

/** The parts of a datasheet below its banner. */
const SECTIONS = {
  threat: {
    label: trk('Threat Range'),
    present: ({ edition, play }) => editionRules(edition).simulator && !play.own,
  },
  update: {
    label: trk('Latest Update'),
    // The conditions are joined so that the update lines are looked up only if the cheaper checks
    // pass.
    present: ({ edition, factionId, unit, reference, play }) =>
      editionRules(edition).latestUpdate &&
      !reference &&
      !play.reads &&
      unitUpdateLines(factionId, unit.id).length > 0,
  },
  table: { label: trk('On the Table'), present: ({ onTable }) => onTable !== undefined },
  profile: { label: trk('Profile'), present: () => true },
  weaponsByModel: {
    label: trk('Weapons by model'),
    present: ({ view }) => view.modelLoadouts.length > 1,
  },
  points: {
    label: trk('Points by size'),
    present: (sheet) => {
      // A single price for one model says nothing about sizes, so the table is left out. One tier
      // of 10 models is shown, and so are two tiers of any size. Without pricing there is no
      // section.
      const [tier, second] = sheet.unit.pricing
      return isAsPrinted(sheet) && tier !== undefined && (second !== undefined || tier.models !== 1)
    },
  },
  leading: { label: trk('Leading'), present: leadsSomeone },
  weapons: {
    label: trk('Weapons'),
    present: ({ view }) => view.members.some(({ state }) => state.ranged.length + state.melee.length > 0),
  },
  battlegear: {
    label: trk('Battlegear'),
    present: ({ view }) => view.battlegear.length > 0,
  },
  abilities: {
    label: trk('Abilities'),
    present: (sheet) => ownAbilityRows(sheet).length + sheet.view.grantedAbilities.length > 0,
  },
  forceRules: {
    label: trk('Army and Detachment Rules'),
    present: (sheet) => forceRuleRows(sheet).length > 0,
  },
  notes: {
    label: trk('Unit Notes'),
    present: ({ listUnit, own }) => listUnit !== undefined && own,
  },
  crusade: {
    label: trk('Crusade Card'),
    // A list and a Crusade record on the unit aren't enough: the list itself must be a Crusade
    // list, and the user's own.
    present: ({ list, listUnit, own }) =>
      own && listUnit?.crusade !== undefined && list !== undefined && isCrusadeList(list),
  },
  stratagems: {
    label: trk('Stratagems'),
    present: ({ view }) => view.detStratagems.length + view.coreStratagems.length > 0,
  },
  keywords: {
    label: trk('Keywords'),
    present: ({ view }) =>
      view.shownKeywords.length + view.shownExtraKeywords.length + view.factionKeywords.length > 0,
  },
  options: {
    label: trk('Wargear Options'),
    present: (sheet) => isAsPrinted(sheet) && wargearOptionsOf(sheet.unit) !== undefined,
  },
  rules: {
    label: trk('Rules in play'),
    present: (sheet) => ruleRefs(sheet).length > 0,
  },
  lead: {
    label: trk('Can lead'),
    present: (sheet) =>
      !sheet.view.family &&
      !sheet.view.settled &&
      !leadsSomeone(sheet) &&
      leadableUnitNames(sheet).length > 0,
  },
} satisfies Partial<Record<SheetSection, Section>>

/**
 * Taken from the object's actual keys, which `satisfies` checks without widening. A section added
 * above therefore also needs a component in `SECTION_BODIES`, or type checking fails.
 */
export type SectionKey = keyof typeof SECTIONS

interface FirstSections {
  /**
   * Upper limit for the number of sections returned.
   */
  most: number
  /** Stop after this section, even if fewer than `most` sections have been found. */
  upTo: SectionKey
}

/**
 * The sections that have something to show, in the order of `keys`. With `first`, only the topmost of them, since some
 * sections are slow to check.
 */
export function sectionsWithContent(sheet: ShownDatasheet, keys: readonly string[], first?: FirstSections) {
  const sections: { key: SectionKey; label: string }[] = []
  for (const key of keys as readonly SectionKey[]) {
    // Tested before the next section is checked, so no slow check runs once enough is found. With
    // `most` 3 and `upTo` "profile", it ends after three sections or right after the profile. A
    // section without content isn't added, so it can't end the search as `upTo`.
    if (first && (sections.length === first.most || sections.at(-1)?.key === first.upTo)) break
    // The keys are plain strings despite the cast. One that has no section here gives undefined
    // and is skipped.
    const section: Section | undefined = SECTIONS[key]
    if (section?.present(sheet)) sections.push({ key, label: section.label })
  }
  return sections
}
