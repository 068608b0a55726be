/*
 * Turns an archived army list back into a roster, so that the normal army sheet can show it. The
 * same rebuilt roster then feeds the text export and the copy into the player's own lists. The
 * loadouts travel beside the roster as a separate lookup by unit.
 */
import { useMemo } from 'react'
import { messageOf } from '@/backend/errors'
import { tr } from '@/i18n/tr'
import { shareTextFile } from '@/platform/share'
import { Factions } from '@/theme/factionThemes'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Icon } from '@/ui/Icon'
import { useDatasheetsOf } from '@/w40k/data/downloads'
import type { ArchivedList } from '@/w40k/lists/archive'
import { archivedListLabel, archivedListToRoster, archivedLoadouts } from '@/w40k/lists/archivedRoster'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import type { Roster } from '@/w40k/lists/records'
import { exportRoster } from '@/w40k/sharing/export/exportRoster'
import { ArmySheet } from '../army/ArmySheet'
import { factionTitle, listFileName } from './texts'
import { useCopyList } from './useCopyList'

export interface ArchivedListOfPlayer {
  list: ArchivedList
  player?: string
}

/**
 * A failed share ends in a dialog with the error's message, so the button can start the export
 * without waiting for the promise.
 */
const exportText = (roster: Roster, player?: string) =>
  shareTextFile(exportRoster(roster, 'quorvel', { player }), {
    fileName: listFileName(roster.name),
    mimeType: 'text/plain',
    title: roster.name,
    uti: 'public.plain-text',
  }).catch((error) => confirm({ title: tr('Couldn’t Export The List'), message: messageOf(error) }))

/** Shows an archived army list, which can be exported as text or copied to the player's lists. */
export function ArchivedListSheet({ list, player, onClose }: ArchivedListOfPlayer & { onClose: () => void }) {
  // Called at the top level because it is a hook. The function that it returns is used later, when
  // the button is pressed.
  const copyList = useCopyList()
  const version = useDatasheetsOf(list.edition)
  // biome-ignore lint/correctness/useExhaustiveDependencies: prices are read from the datasheets, which change with `version`
  const [roster, loadouts] = useMemo(
    () => [
      archivedListToRoster(list, { id: `arc:${list.id}`, name: archivedListLabel(list) }),
      archivedLoadouts(list),
    ],
    [list, version],
  )
  // A faction without a theme gets the secondary text colour for both tints. If only the bright
  // accent is missing, the normal one stands in for it.
  const theme = Factions[list.faction]
  const tint = theme?.accent ?? Palette.textSecondary
  const bright = theme?.accentBright ?? tint
  // The sheet is closed before the copy starts. The copy takes the roster that is on display, so
  // it matches what the player was looking at, and `lacks` passes on the notes about what couldn't
  // be restored.
  const copy = () => {
    onClose()
    copyList(roster, {
      prefix: 'arc',
      name: roster.name,
      // Says what the archive hasn't stored. Nothing is missing from a Combat Patrol, whose units and wargear are
      // fixed.
      lacks: isPatrol(roster)
        ? []
        : [
            tr(
              'Leaders and Support units come back unattached. The archive stores each list, not who was joined to whom, so the army will show attachment errors until you re-attach them.',
            ),
            tr(
              'Loadouts open at each datasheet’s default: the archive records which weapons were taken, but not the picker state behind them, so check the wargear before you play it.',
            ),
          ],
    })
  }
  // `loadoutFor` looks up the units by the uid they have in the roster. Both come from the same
  // memo and are therefore rebuilt together; a roster from elsewhere could have uids that the map
  // doesn't know. Without a player's name, the faction's title takes its place.
  return (
    <ArmySheet
      visible
      onClose={onClose}
      roster={roster}
      factionId={list.faction}
      tint={tint}
      tintBright={bright}
      playerName={player ?? factionTitle(list.faction)}
      loadoutFor={(uid) => loadouts.get(uid)}
      actions={
        <>
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('Export')}
            accentColor={bright}
            left={<Icon name="share" size={16} color={bright} />}
            onPress={() => void exportText(roster, player)}
          />
          <AccentButton
            fullWidth
            title={tr('Copy to My Lists')}
            accentColor={tint}
            left={<Icon name="copy" size={16} color={Palette.background} />}
            onPress={copy}
          />
        </>
      }
    />
  )
}
