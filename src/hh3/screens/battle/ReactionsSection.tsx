import { View } from 'react-native'
import { useTrackerFold } from '@/battle/trackerFold'
import { tg } from '@/i18n/content'
import { tr, trc, trn } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { armyReactionCards, type HH3ReactionCard, offersAt, usedUp } from '../../battle/reactions'
import { allotmentOf } from '../../battle/session'
import { factionById } from '../../lists/pack'
import { Caption } from './parts'
import type { RoundView, SectionProps } from './view'

const NOTHING = () => tr('No reaction windows open in this sub-phase.')

/** What the player whose turn it isn't may do now. */
export function ReactionsSection({ view, hold }: SectionProps) {
  const { data, session, forces, themes, reactive, place } = view
  const [folded, toggle] = useTrackerFold('hh3Reactions')
  const offers = offersAt(armyReactionCards(data, forces[reactive]), place)
  const { pool } = session.ledgers[reactive]
  const { accent, accentBright } = themes[reactive]
  const spent = Math.max(0, allotmentOf(data, session, reactive) - pool)
  const names = offers.map(({ reaction }) => tg(reaction.name)).join(', ')
  return (
    <Panel
      title={tr('Reactions')}
      accentColor={accent}
      hold={hold}
      collapsible
      collapsed={folded}
      onCollapsedChange={toggle}
      collapsedSummary={
        <Caption>
          {offers.length
            ? trn(offers.length, '{n} reaction · {names}', '{n} reactions · {names}', { names })
            : NOTHING()}
        </Caption>
      }
      headerRightWraps
      headerRight={
        <Text variant="caption" color={accentBright} numberOfLines={1}>
          {`${tg(forces[reactive].name)} · ${'●'.repeat(pool)}${'○'.repeat(spent)}`}
        </Text>
      }
    >
      <View style={rowStyles.column}>
        <Caption>
          {trn(
            pool,
            'The reactive player acts here. {n} reaction point left this turn.',
            'The reactive player acts here. {n} reaction points left this turn.',
          )}
        </Caption>
        {offers.length === 0 && <Caption>{NOTHING()}</Caption>}
        {offers.map((card) => (
          <Offer key={`${card.reaction.name} ${card.via} ${card.legion}`} card={card} view={view} />
        ))}
      </View>
    </Panel>
  )
}

function Offer({ card, view }: { card: HH3ReactionCard; view: RoundView }) {
  const { data, session, themes, reactive, open } = view
  const { reaction, via, legion } = card
  const { accent } = themes[reactive]
  const spent = usedUp(session.ledgers[reactive], reaction)
  return (
    <ChoiceRow
      dim={spent}
      accent={accent}
      onPress={() => open({ kind: 'declare', card })}
      style={styles.offer}
    >
      <View style={styles.head}>
        <Text variant="subheading">{tg(reaction.name)}</Text>
        {legion !== undefined && (
          <Tag small color={accent} label={tg(factionById(data, legion)?.name ?? legion)} />
        )}
        {via !== 'legion' && reaction.kind !== 'core' && <Tag small label={trc('reaction', 'Advanced')} />}
        {reaction.cost > 1 && <Tag small color={accent} label={tr('{cost} pts', { cost: reaction.cost })} />}
        {spent && <Tag small color={Palette.textMuted} label={tr('Used')} />}
      </View>
      <Caption>{tg(reaction.trigger)}</Caption>
    </ChoiceRow>
  )
}

const styles = themedSheet(() => ({
  offer: { flexDirection: 'column', alignItems: 'stretch', gap: Spacing.one },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
}))
