/*
 * Turns reminders into rows for the shared reminder list. Texts are translated while the rows are
 * built, except custom lines and the names of skills and tactics, and only tactics get a button,
 * which edits the stored battle.
 */
import type { ReminderRow } from '@/battle/ReminderList'
import { tr, trk } from '@/i18n/tr'
import type { NecroReminder } from '../../battle/reminders'
import { toggleTactic } from '../../battle/rounds'
import { gangs } from '../../lists/gangs'

export const noRemindersText = (): string => tr('Nothing of your crew’s comes into play here.')

/**
 * Holds the labels as keys; reminderRows puts them through tr each time, so they follow the
 * language in use then.
 */
const KIND_LABELS: Readonly<Record<NecroReminder['kind'], string>> = {
  skill: trk('SKILL'),
  status: trk('STATUS'),
  condition: trk('CONDITION'),
  tactic: trk('TACTIC'),
  rule: trk('RULE'),
}

/** Names of skills and tactics aren't translated. */
const AS_WRITTEN: readonly NecroReminder['kind'][] = ['skill', 'tactic']

/**
 * This is a toggle, so calling it for a tactic already played takes the mark back.
 */
const play = (tactic: string): void => gangs.editBattle((battle) => toggleTactic(battle, tactic))

/** Reminders as rows to render; a tactic can be marked as played. */
export const reminderRows = (reminders: readonly NecroReminder[]): ReminderRow[] =>
  reminders.map(({ key, kind, name, line, who, custom }) => ({
    key,
    name: AS_WRITTEN.includes(kind) ? name : tr(name),
    tags: [{ label: tr(KIND_LABELS[kind]), tone: kind === 'tactic' ? 'accent' : undefined }],
    who,
    line: custom ? line : tr(line),
    action:
      kind === 'tactic' ? { label: tr('PLAYED IT'), framed: true, onPress: () => play(name) } : undefined,
  }))
