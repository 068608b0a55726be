/*
 * Cleans up folder names, groups lists by folder and sets a list's folder or colour. Folders are
 * read through the same clean-up as they are set, and the normalised name is the key, so spellings
 * that normalise alike share a group. Both setters stamp their change as a non-edit.
 */
import { withFields } from '@/basics/fields'
import { norm } from '@/basics/names'
import { cutText } from '@/i18n/cutText'
import { sortRosters } from '@/lists/listSort'
import { withNonEditChangeTime } from '@/lists/stamps'
import type { RosterSort } from '@/prefs/rosterSort'
import { isCustomColour } from '@/theme/listColour'
import { rosterPoints } from './loadout/points'
import type { Roster } from './records'

// Folders and colours, by which players organise their lists.

export const FOLDER_NAME_MAX = 40

/** The folder's name, cleaned up; undefined if nothing is left of it. */
export function folderName(value: unknown): string | undefined {
  const text = String(value ?? '')
    .replace(/\s+/g, ' ')
    .trim()
  // The second trim is needed because the cut can end on a space: 39 letters, a space and one more
  // letter are cut to 40 characters, the last of them the space.
  return cutText(text, FOLDER_NAME_MAX).trim() || undefined
}

export const folderOf = (roster: Pick<Roster, 'folder'>): string | undefined => folderName(roster.folder)

/** The folders of the lists; names that differ only in letter case are one. */
export function foldersOf(rosters: readonly Pick<Roster, 'folder'>[]): string[] {
  const names = new Map<string, string>()
  for (const roster of rosters) {
    const name = folderOf(roster)
    // The first spelling met becomes the folder's name.
    if (name && !names.has(norm(name))) names.set(norm(name), name)
  }
  const { compare } = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })
  return [...names.values()].sort(compare)
}

export interface FolderGroup {
  folder: string
  rosters: Roster[]
}

export function groupRostersByFolder(
  rosters: readonly Roster[],
  sort: RosterSort,
): { folders: FolderGroup[]; unfiled: Roster[] } {
  const filed = new Map(foldersOf(rosters).map((folder): [string, Roster[]] => [norm(folder), []]))
  const unfiled: Roster[] = []
  // A list without a folder finds no key and goes to `unfiled`, which keeps the order of
  // `rosters`; `sort` applies inside folders only.
  for (const roster of rosters) (filed.get(norm(folderOf(roster) ?? '')) ?? unfiled).push(roster)
  const folders = foldersOf(rosters).map((folder) => ({
    folder,
    rosters: sortRosters(filed.get(norm(folder)) ?? [], sort, rosterPoints),
  }))
  return { folders, unfiled }
}

export const setFolderTx = (roster: Roster, name: string | null | undefined, time: string): Roster =>
  withNonEditChangeTime(withFields(roster, { folder: folderName(name) }), time)

export function setColourTx(roster: Roster, colour: string | null | undefined, time: string): Roster {
  // Custom colours are stored in capitals, so `#a1b2c3` and `#A1B2C3` become one value.
  const value = colour && isCustomColour(colour) ? colour.toUpperCase() : colour
  return withNonEditChangeTime(withFields(roster, { colour: value || undefined }), time)
}
