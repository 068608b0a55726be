/*
 * Shows the state of the link between phones: the room, the part this phone plays in it, and who
 * else is connected. The section reads the link from the battle store, works out the wording for a
 * player or a spectator, and hands it to the tags, which know nothing of the battle itself.
 */
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import type { HH3BattleLink } from '../../battle/battleLink'
import { spectatorText, useHH3Battle } from '../../battle/useHH3Battle'
import { Caption } from './parts'
import type { SectionProps } from './view'

/** The room, the seat of this phone, and who else is there. */
export function BattleLinkTags({ link, seat, alone }: { link: HH3BattleLink; seat: string; alone: string }) {
  const { accent } = useFactionTheme().faction
  const { code, up, failing, peers } = link
  // A count of 0 falls to the caller's text, since a spectator and a player wait for different
  // people.
  const others = peers ? trn(peers, '{n} Other Device', '{n} Other Devices') : alone
  // Used only while the link is down, to tell a failing connection from one still being made.
  const missing = failing ? tr('No Connection') : tr('Joining')
  return (
    <View style={rowStyles.pills}>
      <Tag accent label={tr('Room {code}', { code })} />
      <Tag accent label={seat} />
      <Tag color={up && peers ? accent : Palette.textMuted} label={up ? others : missing} />
    </View>
  )
}

export function LinkedBattleSection({ view, hold }: SectionProps) {
  const link = useHH3Battle((state) => state.link)
  // The link comes from the store, not from the view, so it can be gone while the section is still
  // drawn.
  if (!link) return null
  const { seat, up, peers } = link
  // Must be tested before the seat is used as an index: a player's seat is a side, but a
  // spectator's has no force.
  const watches = seat === 'watch'
  return (
    <Panel title={tr('Linked Battle')} hold={hold}>
      <View style={rowStyles.column}>
        <BattleLinkTags
          link={link}
          seat={watches ? tr('Watching') : tr('You Hold {v}', { v: tg(view.forces[seat].name) })}
          alone={watches ? tr('Waiting') : tr('Waiting For The Foe')}
        />
        <Caption>
          {!watches
            ? tr('Every action here reaches the whole room; the other side declares its own reactions live.')
            : up && !peers
              ? tr('Neither player is in the room now. This is how the battle last stood.')
              : spectatorText()}
        </Caption>
      </View>
    </Panel>
  )
}
