import { tgHeresy as tg } from '@/i18n/content'
import { useHH3Data } from '../../data/pack'
import type { HH3Data } from '../../data/records'
import { factionById } from '../../lists/pack'

/** The name of an army list, or its id if the data isn't loaded or lacks the list. */
export const legionName = (data: HH3Data | undefined, id: string): string =>
  tg((data && factionById(data, id)?.name) ?? id)

export const missionName = (data: HH3Data | undefined, id: string): string =>
  tg(data?.battle?.missions?.find((mission) => mission.id === id)?.name ?? id)

/**
 * Whether the names of legions and missions are still being read from the device, which only takes a moment. False
 * during a download, which takes longer.
 */
export function useIsReadingGameData(): boolean {
  const { loading, downloading } = useHH3Data()
  return loading && !downloading
}
