/*
 * Decides what an army may include with regard to Open Play, Chapters and Crusade. The known
 * Chapters are those named by the faction's detachments, and a unit belongs to the first of them
 * found among its keywords. `rosterChapters` collects the Chapters present and `chapterHolds` the
 * chosen detachments that tolerate only their own. `chapterBarring` uses both to judge a datasheet
 * before it is added, and `chapterIssues` reports conflicts in the list as it stands.
 */
import { memoize } from '@/basics/memoize'
import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import type { Datasheet, Detachment, EditionId, Faction } from '@/w40k/data/records'
import { getFactionData, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import { detachmentsOfferedTo } from '../formats/patrols'
import { memoByRecord } from '../memo'
import { playRulesOf } from '../playRules'
import type { Roster, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { normalisedKeywords } from './cards/cardKeywords'
import { error, joinNames, unique } from './findings'
import { rosterDetachments } from './roles'

/** Formats with their own rules, such as Combat Patrol, are never Open Play. */
export const isOpenPlay = (roster: Roster): boolean => roster.openPlay === true && !playRulesOf(roster).format

/** Turns errors into warnings, because Open Play allows everything. */
export const openPlayIssues = (issues: readonly ValidationIssue[]): ValidationIssue[] =>
  issues
    .filter((issue) => issue.id !== 'legends')
    .map((issue) => (issue.severity === 'error' ? { ...issue, severity: 'warning' } : issue))

/** Detachments that allow no units of other Chapters. */
export const CHAPTER_ONLY_DETACHMENTS: ReadonlySet<string> = new Set([
  'Ceramite Sentinels',
  "Forgefather's Seekers",
  'Spearpoint Task Force',
])

/**
 * A chosen detachment from the set above, with the Chapter that it is tied to.
 */
export interface ChapterOnlyDetachment {
  detachment: string
  chapter: string
}

const same = (a: string, b: string) => norm(a) === norm(b)

/**
 * A Chapter without a detachment isn't known here, so units of such a Chapter count as having
 * none. The result is kept for each faction record.
 */
const chaptersIn = memoByRecord((faction: Faction): string[] =>
  unique((faction.detachments ?? []).flatMap(({ chapter }) => (chapter ? [chapter] : []))),
)

/**
 * An empty list, for a faction that isn't available or has no Chapters, turns off the Chapter
 * checks that rely on it.
 */
function chaptersOf(edition: EditionId, factionId: string): string[] {
  const faction = getFactionData(edition, factionId)
  return faction ? chaptersIn(faction) : []
}

/**
 * Must keep the order and length of `chapters`, because `chapterOf` uses a position in one to
 * index the other.
 */
const keysOf = memoize((chapters: readonly string[]) => chapters.map(norm))

function chapterOf(datasheet: Datasheet | undefined, chapters: readonly string[]): string | undefined {
  const own = datasheet && normalisedKeywords(datasheet)
  // If no key matches, `findIndex` gives -1 and the lookup yields undefined, which means no
  // Chapter. If several match, the first in the faction's order wins.
  return own && chapters[keysOf(chapters).findIndex((key) => own.has(key))]
}

function chapterHolds(roster: Roster): ChapterOnlyDetachment[] {
  const detachments = rosterFaction(roster)?.detachments ?? []
  return roster.detachmentNames
    .filter((name) => CHAPTER_ONLY_DETACHMENTS.has(name))
    .flatMap((name) => {
      // The Chapter is read from the faction's data, so a name in the set that this faction
      // doesn't have, or has without a Chapter, holds nothing.
      const chapter = detachments.find((detachment) => detachment.name === name)?.chapter
      return chapter ? [{ detachment: name, chapter }] : []
    })
}

/** The Chapters in the list, in order of appearance, each with the names of its units. */
function rosterChapters(roster: Roster): Map<string, string[]> {
  const present = new Map<string, string[]>()
  const chapters = chaptersOf(rosterEdition(roster), roster.factionId)
  if (!chapters.length) return present
  for (const unit of roster.units) {
    // Allied units aren't bound to the army's Chapter and are skipped.
    const datasheet = unit.alliedFactionId ? undefined : unitData(roster, unit)
    const chapter = chapterOf(datasheet, chapters)
    if (!datasheet || !chapter) continue
    const names = present.get(chapter) ?? []
    // Two units of Wolves are listed once, as the names serve for messages only.
    if (!names.includes(datasheet.name)) names.push(datasheet.name)
    present.set(chapter, names)
  }
  return present
}

/** The detachment or Chapter that keeps the datasheet out of the list. */
export function chapterBarring(roster: Roster, datasheet: Datasheet): string | undefined {
  // A datasheet without a Chapter is never barred.
  const own = chapterOf(datasheet, chaptersOf(rosterEdition(roster), roster.factionId))
  if (!own) return undefined
  // Detachments are asked first, since they bar other Chapters even while the list has no units.
  // Only then does a Chapter already present count.
  const hold = chapterHolds(roster).find(({ chapter }) => !same(chapter, own))
  return hold?.detachment ?? [...rosterChapters(roster).keys()].find((chapter) => !same(chapter, own))
}

/**
 * The two checks are independent. Wolves and Drakes with Forgefather's Seekers break both rules
 * and give two errors, while Wolves alone with that detachment give only the second.
 */
export function chapterIssues(roster: Roster): ValidationIssue[] {
  const present = [...rosterChapters(roster)]
  const issues: ValidationIssue[] = []
  if (present.length > 1) {
    const list = present.map(([chapter, names]) => joinWithColon(tg(chapter), joinNames(names))).join('; ')
    issues.push(
      error(
        'chapter-mixed',
        tr('Units from more than one Chapter'),
        tr('An army takes units from one Chapter only. In this list: {list}.', { list }),
      ),
    )
  }
  for (const hold of chapterHolds(roster)) {
    // Units without a Chapter aren't in `present`, so the detachment doesn't object to them.
    const others = present.filter(([chapter]) => !same(chapter, hold.chapter)).flatMap(([, names]) => names)
    if (!others.length) continue
    const detachment = tg(hold.detachment)
    issues.push(
      error(
        'det-chapter',
        tr("{detachment} can't include {units}", { detachment, units: joinNames(others) }),
        tr(
          '{detachment} is a detachment of the {chapter}: the army cannot include an Adeptus Astartes unit from another Chapter.',
          { detachment, chapter: tg(hold.chapter) },
        ),
      ),
    )
  }
  return issues
}

/**
 * Either mark is enough: the list's own Crusade data or a link to a Crusade army.
 */
export const isCrusadeList = (roster: Roster): boolean => Boolean(roster.crusade || roster.crusadeArmyOf)

/** The detachments whose Enhancements and Upgrades the list may take: the chosen ones, or all of them in a Crusade. */
export function enhancementDetachments(roster: Roster): Detachment[] {
  const chosen = rosterDetachments(roster)
  if (!isCrusadeList(roster)) return chosen
  // Leave out the chosen detachments, which already stand at the front and would otherwise appear
  // twice.
  const others = detachmentsOfferedTo(roster).filter(({ name }) => !roster.detachmentNames.includes(name))
  return [...chosen, ...others]
}
