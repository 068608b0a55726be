/*
 * Draws one army list as a card with its tags, size and action buttons. It derives everything from
 * the roster and a few flags, and changes nothing itself: each chip calls a handler from the page.
 * Patrol lists show the name of their format where other lists show points against their limit.
 */
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { CardChip, CardSize, DANGER_CHIP_COLOUR, ListCard, ListCardPoints } from '@/lists/ListCard'
import { listTheme } from '@/theme/factionThemes'
import { useListArt } from '@/ui/factionArt'
import type { PressHandlers } from '@/ui/wayTo'
import { isKotc, KOTC } from '@/w40k/lists/formats/kotc'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { unitCount } from '@/w40k/lists/listItems'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'

/**
 * Opening the list comes from `PressHandlers`, apart from the actions on the chips.
 */
interface RosterCardProps extends PressHandlers {
  roster: Roster
  active: boolean
  showDisposition: boolean
  /**
   * Dims the Rename and Delete chips and checks the lock chip. The handlers are passed on either
   * way, and the other actions look the same on a locked list.
   */
  locked: boolean
  inFolder: boolean
  onSetActive: () => void
  onDuplicate: () => void
  onRename: () => void
  onFolder: () => void
  onToggleLock: () => void
  onDelete: () => void
}

/** The card of an army list on the Lists page, with the list's actions. */
export function RosterCard(props: RosterCardProps) {
  const { roster, active, locked, inFolder } = props
  const { image } = useListArt(roster)
  // Takes the list's own colour into account as well as its faction, so two lists of one faction
  // can look different.
  const theme = listTheme(roster.factionId, roster.colour)
  // Tells the size text whether it is drawn over a picture or over the plain card.
  const onArt = Boolean(image)
  // Conditions that don't hold leave false or undefined in the array, which the filter removes. A
  // list with `crusade` set shows only CRUSADE, even if `crusadeArmyOf` is set too.
  const tags = [
    active && tr('ACTIVE'),
    isKotc(roster) && KOTC.short,
    roster.crusade ? tr('CRUSADE') : roster.crusadeArmyOf && tr('CRUSADE ARMY'),
  ].filter(Boolean) as string[]

  return (
    <ListCard
      name={roster.name}
      detail={detailLine(roster, props.showDisposition)}
      tags={tags}
      theme={theme}
      image={image}
      size={
        isPatrol(roster) ? (
          <CardSize icon="banner" text={tr(PATROL.name)} onArt={onArt} />
        ) : (
          <ListCardPoints points={rosterPoints(roster)} pointsLimit={roster.pointsLimit} onArt={onArt} />
        )
      }
      onPress={props.onPress}
      onPressIn={props.onPressIn}
    >
      <CardChip
        icon={active ? 'star' : 'star-outline'}
        color={active ? theme.accentOnArt : undefined}
        label={active ? tr('Active force') : tr('Set as active force')}
        onPress={props.onSetActive}
      />
      <CardChip icon="copy" label={tr('Duplicate list')} onPress={props.onDuplicate} />
      <CardChip icon="edit" label={tr('Rename List')} dim={locked} onPress={props.onRename} />
      <CardChip
        icon="folder"
        color={inFolder ? theme.accentOnArt : undefined}
        label={tr('Move to Folder')}
        onPress={props.onFolder}
      />
      <CardChip
        icon={locked ? 'lock' : 'lock-open'}
        label={tr('Lock list')}
        checked={locked}
        onPress={props.onToggleLock}
      />
      <CardChip
        icon="close"
        color={DANGER_CHIP_COLOUR}
        label={tr('Delete list')}
        dim={locked}
        onPress={props.onDelete}
      />
    </ListCard>
  )
}

/**
 * Joins the unit count, the detachments and, if wanted and known, the disposition. Three units in
 * a detachment "One" give "3 units · One"; a list without detachments shows just the count, so
 * there is no stray separator.
 */
function detailLine(roster: Roster, showDisposition: boolean): string {
  const units = unitCount(roster)
  const parts = [`${units} ${trn(units, 'unit', 'units')}`, ...roster.detachmentNames.map((name) => tg(name))]
  if (showDisposition && roster.disposition) parts.push(tg(roster.disposition))
  return parts.join(' · ')
}
