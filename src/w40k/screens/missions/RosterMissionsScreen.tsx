import { useLocalSearchParams } from 'expo-router'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { PrimaryMissionMatrix } from './PrimaryMissionMatrix'

export function RosterMissionsScreen() {
  const { id } = useLocalSearchParams<{ id?: string }>()
  return <PrimaryMissionMatrix roster={useRosters((state) => (id ? state.getRoster(id) : undefined))} />
}
