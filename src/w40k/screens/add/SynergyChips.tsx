import {
  createContext,
  type ReactNode,
  startTransition,
  use,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import type { Roster } from '@/w40k/lists/records'
import { detachmentRulesForSome, type SynergyCards, synergyCards, unitSynergy } from './synergy'

const ListContext = createContext<Roster | null>(null)

/** Provides the list to the synergy chips, which are computed and rendered after the rows themselves. */
export function SynergyProvider({ roster, children }: { roster: Roster; children: ReactNode }) {
  const [settled, setSettled] = useState<Roster | null>(null)
  useLayoutEffect(() => startTransition(() => setSettled(roster)), [roster])
  return <ListContext value={settled}>{children}</ListContext>
}

interface SynergyChipsProps {
  unit: Datasheet
  alliedFactionId?: string
}

/** Chips for the rules that a datasheet would gain in the list, and for the units that it could lead or be led by. */
export function SynergyChips({ unit, alliedFactionId }: SynergyChipsProps) {
  const roster = use(ListContext)
  return useMemo(
    () => (roster ? chipsFor(roster, unit, alliedFactionId) : null),
    [roster, unit, alliedFactionId],
  )
}

function chipsFor(roster: Roster, unit: Datasheet, alliedFactionId: string | undefined) {
  const synergy = unitSynergy(roster, unit, detachmentRulesForSome(roster), alliedFactionId)
  const { detachmentRules, leads, ledBy } = synergy
  const [leader, ...moreLeaders] = ledBy
  const chip = (part: keyof SynergyCards, label: string) => {
    const card = () => synergyCards(roster, unit, synergy, alliedFactionId)[part]
    // Getters, because most cards are never opened and each needs a search through the whole army.
    const entry = {
      get title() {
        return card()?.title ?? ''
      },
      get text() {
        return card()?.text ?? ''
      },
    }
    return (
      <View style={part === 'leads' ? undefined : styles.chip}>
        <KeywordChip accent label={label} entry={entry} />
      </View>
    )
  }
  return (
    <>
      {detachmentRules.length > 0 && chip('detachment', tr('Detachment'))}
      {leads.length > 0 && chip('leads', tr('Leads {n}', { n: leads.length }))}
      {leader && chip('ledBy', moreLeaders.length ? `${tg(leader)} +${moreLeaders.length}` : tg(leader))}
    </>
  )
}

// A long name is cut off, so that the chips stay on one line.
const styles = { chip: { flexShrink: 4, minWidth: 0 } } as const
