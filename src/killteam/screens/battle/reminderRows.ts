import type { ReminderAction, ReminderRow, ReminderTag } from '@/battle/ReminderList'
import { paired, tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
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

/** Why the rules forbid a ploy now. */
function objectionTo({ source, later }: KTReminder, { tp, phase }: KTBattle): string | undefined {
  if (source === 'strategy' && phase === 'firefight')
    return tr('Strategy ploys are used in the strategy phase.')
  return later && tp === 1 ? tr('It can’t be used in the first turning point.') : undefined
}

/** A ploy that was used in time and forgotten here can be noted later. */
function pay(ploy: KTReminder): void {
  const { name, cost } = ploy
  const { battle } = rosters.view()
  const message = battle && objectionTo(ploy, battle)
  const use = edit((now) => usePloy(now, name, cost))
  if (message)
    confirm({
      eyebrow: tr('KILL TEAM'),
      title: name,
      message,
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Use'), onPress: use },
      ],
    })
  else use()
}

/** A ploy is paid for, a limited rule is marked. */
function actionOf(reminder: KTReminder, cp: number): ReminderAction | undefined {
  const { key, name, cost, limit, spent } = reminder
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
          onPress: () => pay(reminder),
        }
  }
  if (!limit) return
  return {
    label: spent ? tr('UNDO') : tr('Use'),
    framed: !spent,
    undo: spent,
    onPress: edit((battle) => toggleSpent(battle, key, limit)),
  }
}

/** What is picked says more than that there was something to pick. */
const textsOf = ({ line, more, picked }: KTReminder): Pick<ReminderRow, 'line' | 'more'> =>
  picked
    ? {
        line: picked.map((option) => paired(option.name, option.line)).join('\n'),
        more: [line, more].filter(Boolean).join(' '),
      }
    : { line, more }

/** Reminders as they are drawn, with what the player can do about them. `cp` are our command points. */
export const reminderRows = (reminders: readonly KTReminder[], cp: number): ReminderRow[] =>
  reminders.map((reminder) => {
    const { key, name, who, options, spent } = reminder
    return {
      key,
      name,
      ...textsOf(reminder),
      who,
      options,
      spent,
      tags: tagsOf(reminder),
      action: actionOf(reminder, cp),
    }
  })
