import { CORE_RULES_SECTIONS, type CoreRulesChapter, type CoreRulesEntry } from '@/w40k/data/coreRules'
import { searchText } from '@/w40k/lists/unitSearch'
import { RULE_ALIASES } from './ruleAliases'

export interface IndexEntry {
  chapter: CoreRulesChapter
  entry: CoreRulesEntry
}

export const INDEX_ENTRIES: readonly IndexEntry[] = CORE_RULES_SECTIONS.flatMap((chapter) =>
  chapter.entries.map((entry) => ({ chapter, entry })),
)

/**
 * The text that the search looks in. It includes the chapter's title, so searching for that finds every rule in the
 * chapter.
 */
export const searchTextOfRule = ({ chapter, entry }: IndexEntry): string =>
  searchText(chapter.title, entry.title, entry.ref, RULE_ALIASES[entry.ref])
