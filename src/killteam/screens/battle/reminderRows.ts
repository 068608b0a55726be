import type { ReminderAction, ReminderRow, ReminderTag } from '@/battle/ReminderList'
import { tr } from '@/i18n/tr'
import type { KTReminder } from '../../battle/reminders'
import { toggleSpent, unusePloy, usePloy } from '../../battle/ruleState'
import { COMMAND_REROLL } from '../../data/rules'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'

export const nothingNow = (): string => tr('Nothing of this kill team’s comes into play here.')

function tagsOf({ name, cost, inEffect, ap, limit, spent }: KTReminder): ReminderTag[] {
  const tags: (ReminderTag | false)[] = [
    cost !== undefined && {
      label: name === COMMAND_REROLL ? tr('Any time, 1CP') : tr('{n}CP', { n: cost }),
      tone: 'accent',
    },
    inEffect === true && { label: tr('IN EFFECT'), tone: 'accent' },
    ap !== undefined && { label: tr('{n}AP', { n: ap }) },
    limit !== undefined && {
      label: limit === 'battle' ? tr('Once per battle') : tr('Once per turning point'),
    },
    spent === true && { label: cost === undefined ? tr('SPENT') : tr('USED'), tone: 'danger' },
  ]
  return tags.filter((tag) => tag !== false)
}

const edit = (change: (battle: KTBattle) => KTBattle) => () => rosters.editBattle(change)

/** A ploy is paid for, a limited rule is marked. */
function actionOf({ key, name, cost, limit, spent }: KTReminder, cp: number): ReminderAction | undefined {
  if (cost !== undefined) {
    return spent && name !== COMMAND_REROLL
      ? {
          label: tr('UNDO'),
          undo: true,
          onPress: edit((battle) => unusePloy(battle, name, cost)),
        }
      : {
          label: tr('Use'),
          framed: true,
          disabled: cp < cost,
          onPress: edit((battle) => usePloy(battle, name, cost)),
        }
  }
  if (!limit) return
  return {
    label: spent ? tr('UNDO') : tr('USED IT'),
    undo: spent,
    on: spent === true,
    onPress: edit((battle) => toggleSpent(battle, key, limit)),
  }
}

/** Reminders as they are drawn, with what the player can do about them. `cp` are our command points. */
export const reminderRows = (reminders: readonly KTReminder[], cp: number): ReminderRow[] =>
  reminders.map((reminder) => {
    const { key, name, line, more, who, options, spent } = reminder
    return {
      key,
      name,
      line,
      more,
      who,
      options,
      spent,
      tags: tagsOf(reminder),
      action: actionOf(reminder, cp),
    }
  })
