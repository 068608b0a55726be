import chapters from './coreRules.json'

/** Where each core rule stands in the publisher's document. Of the rules themselves only the titles are here. */

export interface CoreRulesEntry {
  /** Chapter and section: "08.02". */
  ref: string
  /** The chapter's number again. */
  section: number
  title: string
  /** Of the document, where it is known. */
  page?: number
}

export interface CoreRulesChapter {
  n: number
  title: string
  page?: number
  /** The part of the book. */
  part: string
  entries: CoreRulesEntry[]
}

export const CORE_RULES_SECTIONS: readonly CoreRulesChapter[] = chapters
