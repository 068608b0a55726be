import { useRouter } from 'expo-router'
import { useCallback, useRef, useState } from 'react'
import { messageOf } from '@/backend/errors'
import { memoize } from '@/basics/memoize'
import { tr } from '@/i18n/tr'
import { getHH3Banner } from '@/theme/hh3Banners'
import { ThemeScope } from '@/theme/ThemeProvider'
import { confirm } from '@/ui/confirm'
import { FactionBanner } from '@/ui/FactionBanner'
import { Screen } from '@/ui/Screen'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useHH3Data } from '../../data/pack'
import type { HH3Data } from '../../data/records'
import { listName } from '../../lists/editorRows'
import { newHH3Roster, USUAL_POINTS_LIMIT } from '../../lists/force'
import { canFormForce, LEGIONS_SHARED_LIST } from '../../lists/pack'
import { forces } from '../../lists/useHH3Rosters'
import { ArmyGrid } from '../ArmyGrid'
import { HH3DataState } from '../DataState'
import { useHH3Theme } from '../useHH3Theme'
import { type ForceDraft, MusterDialog } from './MusterDialog'

/** Starts a force: its army list, then its name, side and size. Nothing is stored before the player confirms it. */
export function HH3NewForceScreen() {
  const { data, ...load } = useHH3Data()
  const router = useRouter()
  const [listId, setListId] = useState<string>()
  const muster = useSheetController<string>()
  const [draft, setDraft] = useState<ForceDraft>({
    name: '',
    allegiance: 'loyalist',
    pointsLimit: USUAL_POINTS_LIMIT,
  })
  const created = useRef(false)
  const theme = useHH3Theme(listId)

  const wayOf = useCallback(
    (id: string) => {
      const way = muster.way(id)
      return {
        ...way,
        onPress() {
          setListId(id)
          way.onPress()
        },
      }
    },
    [muster],
  )
  const create = (legion: string, chosen: ForceDraft) => {
    // Ignore a second tap while the page is closing.
    if (!data || created.current) return
    muster.close()
    try {
      const force = newHH3Roster(data, { ...chosen, legion })
      created.current = true
      forces.saveRoster(force)
      router.replace({ pathname: '/hh3/force/[id]', params: { id: force.id } })
    } catch (error) {
      confirm({ title: tr('New Force'), message: messageOf(error) })
    }
  }

  return (
    <ThemeScope theme={theme}>
      <Screen>
        <FactionBanner
          overline={tr('Horus Heresy · Forge New Force')}
          title={data && listId ? listName(data, listId) : tr('Choose Your Army List')}
          subtitle={tr('Pick a list to name and muster it')}
          image={getHH3Banner(listId ?? LEGIONS_SHARED_LIST)}
        />
        {data ? (
          <>
            <ArmyGrid lists={listsOf(data)} selected={listId} wayOf={wayOf} />
            <Text variant="caption" tone="muted">
              {tr(
                'Legiones Astartes is the shared list every force can field. Pick it to play that list alone.',
              )}
            </Text>
          </>
        ) : (
          <HH3DataState {...load} />
        )}
        <SheetHost of={muster}>
          {(id, isOpen) =>
            data && (
              <MusterDialog
                visible={isOpen}
                data={data}
                listId={id}
                draft={draft}
                onChange={(fields) => setDraft((now) => ({ ...now, ...fields }))}
                onCreate={(chosen) => create(id, chosen)}
                onClose={muster.close}
              />
            )
          }
        </SheetHost>
      </Screen>
    </ThemeScope>
  )
}

/** Ids of the army lists, with the shared list first. */
const listsOf = memoize((data: HH3Data) => {
  const ids = data.factions.map(({ id }) => id).filter((id) => canFormForce(data, id))
  return ids.sort((a, b) => Number(b === LEGIONS_SHARED_LIST) - Number(a === LEGIONS_SHARED_LIST))
})
