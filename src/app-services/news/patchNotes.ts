/*
 * Holds the release notes as plain data, with two small helpers that build it. A release has a
 * lead, groups of items and an optional foot, and its running text is kept as lists of spans.
 * Other code works on the date and title: noteKey joins them into the key that the device stores,
 * and noteIsoDate reads the date to decide whether the release is still news. The order matters
 * too, since markNewsSeen takes the first entry as the newest.
 */
import { trk } from '@/i18n/tr'

/** A run of text, in English. If `strong`, it is a game term, and is translated like one. */
export interface NoteSpan {
  text: string
  strong?: true
}

interface NoteItem {
  title: string
  /**
   * Empty when the title says it all, so code that goes through the spans needs no check for a
   * missing body.
   */
  body: readonly NoteSpan[]
}

/** The changes of one release. */
export interface PatchNote {
  /** As in "24 December 2026". */
  date: string
  platforms: readonly string[]
  /**
   * Second half of the key from noteKey, which has the form date|title. A changed title no longer
   * matches the key stored on a device, so a release still within its 30 days could be announced a
   * second time.
   */
  title: string
  lead: readonly NoteSpan[]
  groups: readonly { title: string; items: readonly NoteItem[] }[]
  /**
   * Neither of the releases below sets it.
   */
  foot?: readonly NoteSpan[]
}

/**
 * Wraps a whole passage as one span without strong. A passage with a game term in it needs its
 * spans written out one by one, with strong on the term.
 */
const text = (words: string): readonly NoteSpan[] => [{ text: words }]
/**
 * Leaving out the words, or passing an empty string, gives an empty body rather than a span
 * without text. The item for the log of every game, for instance, has a title and a body of [].
 */
const item = (title: string, words?: string): NoteItem => ({ title, body: words ? text(words) : [] })

/** Newest first. Never change the date or title of a release: the app uses them to tell who has read it. */
export const PATCH_NOTES: readonly PatchNote[] = [
  {
    date: '24 December 2026',
    platforms: ['Web', 'Android'],
    title: trk('Four Games and Everybody Who Plays Them'),
    lead: text(
      trk('Kill Team, Necromunda and the Horus Heresy join in, and so do friends, clubs and events.'),
    ),
    groups: [
      {
        title: trk('New Games'),
        items: [
          item(trk('Kill Team'), trk('Rosters, every datacard, and a tracker that says what comes up when.')),
          item(trk('Necromunda'), trk('Gangs that earn, get hurt and grow over a campaign.')),
          item(
            trk('The Horus Heresy'),
            trk('Muster a force, equip it and track the battle, on one phone or on several.'),
          ),
        ],
      },
      {
        title: trk('Play Together'),
        items: [
          item(
            trk('Events'),
            trk('Find one near you or run your own: pairings, results and standings, live on every phone.'),
          ),
          item(
            trk('Friends and clubs'),
            trk('Show friends your lists, share finished games and find places to play.'),
          ),
          item(trk('Statistics'), trk('Your own record, and how armies do in everybody’s games.')),
        ],
      },
      {
        title: trk('40k'),
        items: [
          item(trk('Crusade'), trk('A list becomes a force with honours, scars and a story.')),
          item(
            trk('Threat Range'),
            trk('The exact chances of an attack, with your rules and theirs counted in.'),
          ),
          item(trk('New rules for Orks, Custodes and Space Marines')),
        ],
      },
      {
        title: trk('The App'),
        items: [
          item(trk('Collection'), trk('Keep count of your models, and see which lists you can field today.')),
          item(trk('Your own pictures'), trk('Give units, lists and banners photos of your army.')),
          item(
            trk('Opens without a network'),
            trk('In a browser, too. Updates install themselves and ask before they restart.'),
          ),
          item(trk('Report a Bug'), trk('Say what’s wrong, add screenshots, and hear back in the app.')),
        ],
      },
    ],
  },
  {
    date: '23 December 2026',
    platforms: ['Web', 'Android'],
    title: trk('Quorvel Opens'),
    lead: text(
      trk('Build army lists, read every datasheet and track your battles, with or without an account.'),
    ),
    groups: [
      {
        title: trk('Army Lists'),
        items: [
          item(
            trk('Lists that know the rules'),
            trk('Points, loadouts, leaders and detachments are checked as you build.'),
          ),
          item(
            trk('In and out'),
            trk('Paste a list from elsewhere, scan a code from another phone, or print yours.'),
          ),
          item(trk('On all your devices'), trk('Sign in, and your lists and battles follow you.')),
        ],
      },
      {
        title: trk('Battles'),
        items: [
          item(trk('Two trackers'), trk('One follows the phases for you, the other keeps only the score.')),
          item(trk('Linked phones'), trk('Both players see the same battle, each on their own phone.')),
          item(trk('A log of every game')),
        ],
      },
      {
        title: trk('Rules'),
        items: [
          item(trk('Datasheets as they stand in your list')),
          item(trk('Missions, stratagems and keywords'), trk('All searchable, in six languages.')),
          item(trk('The 10th edition'), trk('Still there for whoever plays it.')),
        ],
      },
    ],
  },
]
