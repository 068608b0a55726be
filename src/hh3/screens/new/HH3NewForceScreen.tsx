import { useRouter } from 'expo-router'
import { useCallback, useRef, useState } from 'react'
import { messageOf } from '@/backend/errors'
import { remember } from '@/basics/remember'
import { tr } from '@/i18n/tr'
import { getHH3Banner } from '@/theme/hh3Banners'
import { ThemeScope } from '@/theme/ThemeProvider'
import { confirm } from '@/ui/confirm'
import { FactionBanner } from '@/ui/FactionBanner'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'
import { useHH3Data } from '../../data/pack'
import { HH3_ALLEGIANCES, type HH3Data } from '../../data/records'
import { newHH3Roster, USUAL_POINTS_LIMIT } from '../../lists/force'
import { allegiancesOf, factionById, isArmy, SHARED_LIST } from '../../lists/pack'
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
  const [mustering, setMustering] = useState(false)
  const [typed, setTyped] = useState<ForceDraft>({
    name: '',
    allegiance: 'loyalist',
    pointsLimit: USUAL_POINTS_LIMIT,
  })
  const sides = data ? allegiancesOf(data, listId) : HH3_ALLEGIANCES
  const draft = { ...typed, allegiance: sides.find((side) => side === typed.allegiance) ?? sides[0]! }
  const created = useRef(false)
  const theme = useHH3Theme(listId)
  const listName = data && listId && (factionById(data, listId)?.name ?? 'Legiones Astartes')
  const usualName = listName ? tr('{pickedName} Force', { pickedName: listName }) : tr('New Force')

  const wayOf = useCallback(
    (id: string) => ({
      onPress() {
        setListId(id)
        setMustering(true)
      },
    }),
    [],
  )
  const create = () => {
    // A second tap may come before the page has gone.
    if (!data || created.current) return
    try {
      const force = newHH3Roster(data, { ...draft, name: draft.name.trim() || usualName, legion: listId })
      created.current = true
      forces.saveRoster(force)
      setMustering(false)
      router.replace({ pathname: '/hh3/force/[id]', params: { id: force.id } })
    } catch (error) {
      setMustering(false)
      confirm({ title: tr('New Force'), message: messageOf(error) })
    }
  }

  return (
    <ThemeScope theme={theme}>
      <Screen>
        <FactionBanner
          overline={tr('Horus Heresy · Forge New Force')}
          title={listName || tr('Choose Your Army List')}
          subtitle={tr('Pick a list to name and muster it')}
          image={getHH3Banner(listId ?? SHARED_LIST)}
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
        <MusterDialog
          visible={mustering}
          listId={listId}
          listName={listName || ''}
          usualName={usualName}
          draft={draft}
          sides={sides}
          onChange={(fields) => setTyped((now) => ({ ...now, ...fields }))}
          onCreate={create}
          onClose={() => setMustering(false)}
        />
      </Screen>
    </ThemeScope>
  )
}

/** The shared list first. */
const listsOf = remember((data: HH3Data) => {
  const ids = data.factions.map(({ id }) => id).filter((id) => isArmy(data, id))
  return ids.sort((a, b) => Number(b === SHARED_LIST) - Number(a === SHARED_LIST))
})
