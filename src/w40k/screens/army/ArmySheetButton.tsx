import { View } from 'react-native'
import { tg } from '@/i18n/content'
import type { AccentPair } from '@/theme/themeRecord'
import { useListArt } from '@/ui/factionArt'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { useWayToPage } from '@/ui/wayTo'
import { rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Roster } from '@/w40k/lists/records'
import { ArmyRefButton } from './ArmyRefButton'
import { ArmySheet, type ArmySheetProps } from './ArmySheet'

interface ArmyOpenerProps extends Omit<ArmySheetProps, 'visible' | 'onClose'> {
  /** Text below the player's name on the button. */
  sub: string
  sub2: string
}

/** The button of an army, and the sheet that it opens. */
export function ArmySheetButton({ sub, sub2, ...army }: ArmyOpenerProps) {
  const sheet = useSheetController<'army'>()
  return (
    <View style={ROW}>
      <ArmyRefButton
        factionId={army.factionId}
        image={army.image}
        accent={army.tint}
        accentBright={army.tintBright}
        title={army.playerName}
        sub={sub}
        sub2={sub2}
        {...sheet.way('army')}
      />
      <SheetHost of={sheet}>
        {(_, isOpen) => <ArmySheet {...army} visible={isOpen} onClose={sheet.close} />}
      </SheetHost>
    </View>
  )
}

interface OpenerProps {
  playerName: string
  colours: AccentPair
}

/** Opens the player's list, and from there its datasheets. */
export function MyArmySheetButton({ list, playerName, colours }: OpenerProps & { list: Roster }) {
  const wayTo = useWayToPage()
  const { image } = useListArt(list)
  const wayToSheet = (id: string, faction: string, more: Record<string, string>) => {
    const params = { id, faction, edition: rosterEdition(list), roster: list.id, ...more }
    return wayTo('unit/[id]', params)
  }
  return (
    <ArmySheetButton
      live
      pictured
      roster={list}
      factionId={list.factionId}
      image={image}
      tint={colours.accent}
      tintBright={colours.bright}
      playerName={playerName}
      sub={tg(list.name)}
      sub2={tg(list.factionName)}
      wayToUnit={({ ru, factionId }) => wayToSheet(ru.unitId, factionId, { uid: ru.uid })}
      wayToReference={({ unitId, factionId }) => wayToSheet(unitId, factionId, { spawned: '1' })}
    />
  )
}

/** Opens an army that isn't one of the player's lists. Hidden if it was typed in by hand, without units. */
export function SharedArmySheetButton({ army, playerName, colours }: OpenerProps & { army: SharedArmy }) {
  if (!army.units.length) return null
  return (
    <ArmySheetButton
      sharedArmy={army}
      factionId={army.faction}
      tint={colours.accent}
      tintBright={colours.bright}
      playerName={playerName}
      sub={tg(army.name)}
      sub2={tg(army.factionName)}
    />
  )
}

const ROW = { flexDirection: 'row' } as const
