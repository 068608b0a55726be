import type { ReminderAction, ReminderRow, ReminderTag } from '@/battle/ReminderList'
import { joinWithColon, tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { pricesOf, rulesMakingPloyFree } from '../../battle/ployPrices'
import type { KTReminder } from '../../battle/reminders'
import { lastPloyCost, toggleSpent, unusePloy, usePloy } from '../../battle/ruleState'
import { COMMAND_REROLL } from '../../data/rules'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'

export const noRemindersText = (): string => tr('Nothing of this kill team’s comes into play here.')

/** The possible prices of a ploy, as "1", or as "0–1" if a rule in play can make it free. */
function priceRange(prices: readonly number[]): string {
  const [least = 0] = prices
  const most = prices.at(-1)
  return most === least ? `${least}` : `${least}–${most}`
}

const howOften = (limit: NonNullable<KTReminder['limit']>): string =>
  limit === 'battle' ? tr('Once per battle') : tr('Once per turning point')

function tagsOf(reminder: KTReminder, battle: KTBattle): ReminderTag[] {
  const { name, cost, inEffect, ap, limit, spent } = reminder
  const tags: (ReminderTag | false)[] = [
    cost !== undefined && {
      label:
        name === COMMAND_REROLL
          ? tr('Any time, 1CP')
          : tr('{n}CP', { n: spent ? lastPloyCost(battle, name) : priceRange(pricesOf(battle, reminder)) }),
      tone: 'accent',
    },
    inEffect === true && { label: tr('IN EFFECT'), tone: 'accent', kept: true },
    ap !== undefined && { label: tr('{n}AP', { n: ap }) },
    limit !== undefined && { label: howOften(limit) },
    spent === true && { label: cost === undefined ? tr('SPENT') : tr('USED'), tone: 'danger', kept: true },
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

/**
 * Uses a ploy. Asks the player first if several prices are possible, or if the rules forbid the ploy now: the player
 * may have used it earlier, and only record it now.
 */
function pay(ploy: KTReminder): void {
  const { name, line, dearer } = ploy
  const { battle } = rosters.view()
  if (!battle) return
  const prices = pricesOf(battle, ploy)
  const objection = objectionTo(ploy, battle)
  const use = (cost?: number) => rosters.editBattle((now) => usePloy(now, name, cost))
  if (!objection && prices.length === 1) {
    use()
    return
  }
  const reasons = rulesMakingPloyFree(battle, ploy).map((rule) =>
    joinWithColon(rule.limit ? `${rule.name} (${howOften(rule.limit)})` : rule.name, rule.line),
  )
  confirm({
    eyebrow: tr('KILL TEAM'),
    title: name,
    message: [objection, ...reasons, dearer && line].filter(Boolean).join('\n\n'),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      ...prices
        .filter((cost) => cost <= battle.us.cp)
        .map((cost) => ({
          text: prices.length > 1 ? tr('Use for {n}CP', { n: cost }) : tr('Use'),
          onPress: () => use(cost),
        })),
    ],
  })
}

/** The button of a reminder, which pays for a ploy or marks a limited rule as used. */
function actionOf(reminder: KTReminder, battle: KTBattle): ReminderAction | undefined {
  const { key, name, cost, limit, spent } = reminder
  if (cost !== undefined) {
    return spent && name !== COMMAND_REROLL
      ? {
          label: tr('UNDO'),
          undo: true,
          onPress: edit((now) => unusePloy(now, name)),
        }
      : {
          label: tr('Use'),
          framed: true,
          disabled: battle.us.cp < pricesOf(battle, reminder)[0]!,
          onPress: () => pay(reminder),
        }
  }
  if (!limit) return
  return {
    label: spent ? tr('UNDO') : tr('Use'),
    framed: !spent,
    undo: spent,
    onPress: edit((now) => toggleSpent(now, key, limit)),
  }
}

/** Once options are picked, they come first, before the text that asks for a pick. */
const textsOf = ({ line, more, picked }: KTReminder): Pick<ReminderRow, 'line' | 'more'> =>
  picked
    ? {
        line: picked.map((option) => joinWithColon(option.name, option.line)).join('\n'),
        more: [line, more].filter(Boolean).join(' '),
      }
    : { line, more }

/** Reminders as rows to render, with what the player can do about them. */
export const reminderRows = (reminders: readonly KTReminder[], battle: KTBattle): ReminderRow[] =>
  reminders.map((reminder) => {
    const { key, name, who, options, spent } = reminder
    return {
      key,
      name,
      ...textsOf(reminder),
      who,
      options,
      spent,
      tags: tagsOf(reminder, battle),
      action: actionOf(reminder, battle),
    }
  })
