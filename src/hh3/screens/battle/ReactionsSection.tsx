/*
 * Shows the reactive side which reactions fit the current place, and how many reaction points it
 * has left. `armyReactionCards` gathers the force's cards, `offersAt` narrows them to the place,
 * and each one left becomes a row. The panel spends nothing itself: it reads points and used
 * reactions from the reactive side's ledger, and a press on a row goes to the handlers from
 * `sheets.declare`. All its colours and names are those of the reactive side, not of the side
 * whose turn it is.
 */
import { View } from 'react-native'
import { memoizedSection } from '@/battle/memoizedSection'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trc, trn } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { armyReactionCards, type HH3ReactionCard, isReactionUsedUp, offersAt } from '../../battle/reactions'
import { reactionPointsPerTurn } from '../../battle/session'
import type { HH3Data } from '../../data/records'
import { factionById } from '../../lists/pack'
import { Caption } from './parts'
import type { RoundView } from './view'

/**
 * A function rather than a constant, so the text is translated when it is drawn and not once when
 * the module loads.
 */
const NOTHING = () => tr('No reaction windows open in this sub-phase.')

/** The reactions that the reactive player can declare now, during the other player's turn. */
export const ReactionsSection = memoizedSection(
  ({ data, session, forces, themes, reactive, place, sheets }: RoundView) => ({
    data,
    ledger: session.ledgers[reactive],
    allotment: reactionPointsPerTurn(data, session, reactive),
    force: forces[reactive],
    theme: themes[reactive],
    place,
    sheets,
  }),
  function Reactions({ view, hold }) {
    // `ledger`, `force` and `theme` were picked above with the same `reactive` index, so they
    // belong to one side. Keep them in step if another side's values are ever added.
    const { data, ledger, allotment, force, theme, place, sheets } = view
    const [folded, toggle] = usePanelCollapsed('hh3Reactions')
    // Offers are narrowed by place only. A reaction that is used up stays in the list, dimmed and
    // tagged, and still counts in the folded summary.
    const offers = offersAt(armyReactionCards(data, force), place)
    const { pool } = ledger
    const { accent, accentBright } = theme
    // The number of hollow dots. With an allotment of 3 and 1 point in the pool it is 2, drawn as
    // ●○○. If the pool is larger than the allotment, say 4 of 3, the difference is held at 0,
    // because `repeat` throws on a negative count.
    const spent = Math.max(0, allotment - pool)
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
          <View style={styles.points}>
            <Text variant="caption" color={accentBright} numberOfLines={1} style={styles.force}>
              {tg(force.name)}
            </Text>
            <Text variant="caption" color={accentBright} style={styles.dots}>
              {`\u00a0·\u00a0${'●'.repeat(pool)}${'○'.repeat(spent)}`}
            </Text>
          </View>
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
            <Offer
              key={`${card.reaction.name} ${card.via} ${card.legion}`}
              data={data}
              card={card}
              spent={isReactionUsedUp(ledger, card.reaction)}
              accent={accent}
              way={sheets.declare.way(card)}
            />
          ))}
        </View>
      </Panel>
    )
  },
)

interface OfferProps {
  data: HH3Data
  card: HH3ReactionCard
  /**
   * Tells that this reaction is used up. It is unrelated to the `spent` in the panel above, which
   * counts points.
   */
  spent: boolean
  accent: string
  way: PressHandlers
}

/**
 * Draws one card as a row with its trigger. A used reaction is dimmed but keeps its press
 * handlers. The cost is tagged only above 1 point, so a row without that tag costs no more than
 * one. "Advanced" is for cards that are neither core nor gained through a legion.
 */
function Offer({ data, card, spent, accent, way }: OfferProps) {
  // The row keys join the name, `via` and `legion`, so two cards of the same name stay apart if
  // either of the others differs. A legion that isn't found in the data is shown by its id.
  const { reaction, via, legion } = card
  return (
    <ChoiceRow dim={spent} accent={accent} {...way} style={styles.offer}>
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
  // The force's name, and dots for its reaction points. If the header is too narrow, only the name is cut off.
  points: { flexDirection: 'row', flexShrink: 1 },
  force: { flexShrink: 1 },
  dots: { flexShrink: 0 },
  offer: { flexDirection: 'column', alignItems: 'stretch', gap: Spacing.one },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
}))
