import { tr } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { useFactionTheme } from '@/theme/ThemeProvider'
import type { SizedGameFormat } from '@/ui/GameSizePicker'
import { Text } from '@/ui/Text'
import type { EditionId } from '@/w40k/data/records'
import { KOTC, KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import type { Roster } from '@/w40k/lists/records'

type GameType = NonNullable<Roster['gameType']>

export const kotcFormat = (): SizedGameFormat<GameType> => ({
  type: KOTC_TYPE,
  name: tr(KOTC.name),
  points: KOTC.points,
  icon: 'laurel',
  showsPoints: true,
  about: <KotcCredit />,
})

export const patrolFormat = (): SizedGameFormat<GameType> => ({
  type: PATROL_TYPE,
  name: tr(PATROL.name),
  points: PATROL.points,
  icon: 'banner',
})

/** The special game formats of an edition, such as Combat Patrol. */
export const gameFormatsOf = (edition: EditionId): SizedGameFormat<GameType>[] => [
  ...(edition === KOTC.edition ? [kotcFormat()] : []),
  ...(edition === PATROL.edition ? [patrolFormat()] : []),
]

function KotcCredit() {
  const { accent } = useFactionTheme().faction
  return (
    <Text variant="caption" tone="muted">
      {tr('A Play On Tabletop format.')}
      {KOTC.rulesUrl ? (
        <>
          {' '}
          <Text
            variant="caption"
            color={accent}
            accessibilityRole="link"
            onPress={() => void openLink(KOTC.rulesUrl)}
          >
            {tr('Rules on their site')}
          </Text>
        </>
      ) : null}
    </Text>
  )
}
