import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import type { AccentPair } from '@/theme/themeRecord'
import { useListArt } from '@/ui/factionArt'
import { useWayTo } from '@/ui/preparedPage'
import { rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Roster } from '@/w40k/lists/records'
import { ArmyRefButton } from '../army/ArmyRefButton'
import { ArmySheet } from '../army/ArmySheet'

interface OpenerProps {
  playerName: string
  colours: AccentPair
}

/** Opens the sheet of the player's list, and from there its datasheets. */
export function MyArmyOpener({ list, playerName, colours }: OpenerProps & { list: Roster }) {
  const wayTo = useWayTo()
  const [open, setOpen] = useState(false)
  const { image } = useListArt(list)
  const wayToSheet = (id: string, faction: string, more: Record<string, string>) => {
    const params = { id, faction, edition: rosterEdition(list), roster: list.id, ...more }
    return wayTo('unit/[id]', params)
  }
  return (
    <View style={ROW}>
      <ArmyRefButton
        factionId={list.factionId}
        image={image}
        accent={colours.accent}
        accentBright={colours.bright}
        title={playerName}
        sub={tg(list.name)}
        sub2={tg(list.factionName)}
        onPress={() => setOpen(true)}
      />
      <ArmySheet
        visible={open}
        onClose={() => setOpen(false)}
        live
        pictured
        roster={list}
        factionId={list.factionId}
        image={image}
        tint={colours.accent}
        tintBright={colours.bright}
        playerName={playerName}
        wayToUnit={({ ru, factionId }) => wayToSheet(ru.unitId, factionId, { uid: ru.uid })}
        wayToReference={({ unitId, factionId }) => wayToSheet(unitId, factionId, { spawned: '1' })}
      />
    </View>
  )
}

/** The same for an army from elsewhere; one that was typed has no units to show. */
export function SharedArmyOpener({ army, playerName, colours }: OpenerProps & { army: SharedArmy }) {
  const [open, setOpen] = useState(false)
  if (!army.units.length) return null
  return (
    <View style={ROW}>
      <ArmyRefButton
        factionId={army.faction}
        accent={colours.accent}
        accentBright={colours.bright}
        title={playerName}
        sub={tg(army.name)}
        sub2={tg(army.factionName)}
        onPress={() => setOpen(true)}
      />
      <ArmySheet
        visible={open}
        onClose={() => setOpen(false)}
        sharedArmy={army}
        factionId={army.faction}
        tint={colours.accent}
        tintBright={colours.bright}
        playerName={playerName}
      />
    </View>
  )
}

const ROW = { flexDirection: 'row' } as const
