import chapters from './coreRules.json'

// Where to find each core rule in the publisher's document. Only the titles of the rules are included.

export interface CoreRulesEntry {
  /** Chapter and section: "08.02". */
  ref: string
  /** Chapter number, as in `ref`. */
  section: number
  title: string
  /** Page of the document, if known. */
  page?: number
}

export interface CoreRulesChapter {
  n: number
  title: string
  page?: number
  /** Part of the book that the chapter belongs to. */
  part: string
  entries: CoreRulesEntry[]
}

export const CORE_RULES_SECTIONS: readonly CoreRulesChapter[] = chapters
