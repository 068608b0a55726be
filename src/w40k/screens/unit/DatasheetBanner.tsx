/*
 * Draws the banner of a unit's page: artwork, headings, buttons and points. The artwork is settled
 * first, because the ink colour and the backing behind the points depend on whether a picture lies
 * under them. The headings come from headOf, which tells apart a unit added during the battle, an
 * attached unit and a plain one.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { getFactionBanner } from '@/theme/banners'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { LayoutLockButton } from '@/ui/arrange/LayoutLockButton'
import { BannerButton } from '@/ui/BannerButton'
import { FactionBanner } from '@/ui/FactionBanner'
import { useListArt, useOwnPicture } from '@/ui/factionArt'
import { shareMessage } from '@/ui/shareMessage'
import { Text } from '@/ui/Text'
import { spawnedReferences, spawnSourcesFor } from '@/w40k/datasheets/derived/spawned'
import { fromSourcesLabel } from '@/w40k/datasheets/spawnedUnits'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { attachedCharactersText, memberName, type ShownDatasheet, sheetPhotoKey } from './sheet'
import { DATASHEET_LINK_EDITION, datasheetLink } from './sheetLinks'

interface DatasheetBannerProps {
  sheet: ShownDatasheet
  /** Whether the army is another player's. */
  shared: boolean
  showBack: boolean
}

export function DatasheetBanner({ sheet, shared, showBack }: DatasheetBannerProps) {
  const { edition, factionId, unit, list, reference, view, play } = sheet
  const { faction } = useFactionTheme()
  // The hook also runs for a shared army, with undefined as the list, because React needs the same
  // hooks on every render. Its result is then dropped in favour of the faction's banner.
  const ownArt = useListArt(shared ? undefined : list, factionId).image
  const image = shared ? getFactionBanner(factionId) : ownArt
  const photo = useOwnPicture(sheetPhotoKey(sheet))
  const onArt = image !== undefined || photo !== undefined
  // A link is made only if the sheet is no reference, play.own isn't set and the edition is the
  // one that links are made for. Otherwise link stays undefined and the share button is left out.
  const linked = !reference && !play.own && edition === DATASHEET_LINK_EDITION
  const link = linked ? datasheetLink(factionId, unit.id) : undefined
  // A reference counts as 0 points. For the rest, ?? replaces only a null or undefined total, so a
  // real total of 0 is shown as 0 and not as 'n/a'.
  const points = reference ? 0 : (view.totalPoints ?? tr('n/a'))
  const ink = onArt ? faction.accentOnArt : faction.accent
  return (
    <FactionBanner
      compact
      showBack={showBack}
      image={image}
      photo={photo}
      {...headOf(sheet)}
      right={
        // Stack the buttons above the points, to leave the name more room.
        <View style={styles.right}>
          <View style={styles.buttons}>
            {link && (
              <BannerButton
                icon="share"
                label={tr('Share this datasheet')}
                onArt={onArt}
                // Ignore a share that fails or is cancelled.
                onPress={() => void shareMessage(link).catch(() => {})}
              />
            )}
            <LayoutLockButton accent={ink} ink={ink} backing={onArt} />
          </View>
          {!isPatrol(list) && (
            <View style={[styles.points, onArt && styles.onArt]}>
              <Text variant="stat" color={ink} style={onArt && styles.shadow}>
                {points}
              </Text>
              <Text variant="label" color={ink} style={styles.unit}>
                {tr('PTS')}
              </Text>
            </View>
          )}
        </View>
      }
    />
  )
}

/**
 * Chooses the overline, title and subtitle. The reference case returns first, so such a sheet is
 * never headed as an attached unit.
 */
function headOf({ edition, factionId, unit, list, listUnit, reference, view }: ShownDatasheet) {
  const title = tg(unit.name)
  if (reference) {
    // With a list, the entry is found by comparing unit objects by identity, so an equal copy of
    // the unit wouldn't match. Without a list, the sources are looked up by edition, faction and
    // unit id. If nothing is found, the label is built from an empty array.
    const sources = list
      ? spawnedReferences(list).find(({ data }) => data === unit)?.sources
      : spawnSourcesFor(edition, factionId, unit.id)
    return { overline: tr('Added In Battle'), title, subtitle: fromSourcesLabel(sources ?? []) }
  }
  // The last member is taken as the bodyguard and gives the title, so the order of view.members
  // matters here.
  const bodyguard = view.members.at(-1)
  if (view.family && bodyguard) {
    return {
      overline: tr('Attached Unit'),
      title: memberName(bodyguard),
      subtitle: attachedCharactersText(view),
    }
  }
  // A nickname takes the place of the role and is shown as it was entered, without going through
  // tg.
  return { overline: listUnit?.nickname ?? tg(unit.role ?? ''), title, subtitle: tg(unit.sheetNote ?? '') }
}

const styles = themedSheet(() => ({
  right: { alignItems: 'flex-end', gap: Spacing.one },
  buttons: { flexDirection: 'row', gap: Spacing.one + 2 },
  points: {
    flexDirection: 'row',
    alignItems: 'baseline',
    gap: Spacing.one,
    paddingHorizontal: Spacing.one + 2,
    borderRadius: Radius.sm,
  },
  onArt: { backgroundColor: hexToRgba(Palette.scrim, 0.55) },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 3 },
  unit: { fontSize: SMALLEST_TEXT, lineHeight: 13 },
}))
