/*
 * Lets the player change the crew and the tactics in hand while a battle is running. A button
 * opens a sheet through a sheet controller, and the sheet draws its chosen and disabled states
 * from the battle and gang in its props. A press hands gangs.editBattle a function, so the change
 * is worked out from the stored battle and not from the one last rendered. The gang is only read
 * here; what gets edited is the battle.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { sheetStaysClosed } from '@/battle/sheetStaysClosed'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { mayToggleCrew, toggleCrew, toggleTacticInHand } from '../../battle/startBattle'
import { availableFighters } from '../../lists/gang'
import { gangs } from '../../lists/gangs'
import type { NecroBattle, NecroGang } from '../../lists/records'
import { FighterChoice } from '../FighterParts'

interface ReinforcementsProps {
  battle: NecroBattle
  gang: NecroGang
}

/** Button for adding fighters and tactics that were forgotten in the setup or arrive late. */
export function Reinforcements({ battle, gang }: ReinforcementsProps) {
  const sheet = useSheetController<'all'>()
  return (
    <>
      <AccentButton fullWidth variant="outline" title={tr('Reinforcements')} {...sheet.way('all')} />
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <ReinforcementsSheet visible={isOpen} battle={battle} gang={gang} onClose={sheet.close} />
        )}
      </SheetHost>
    </>
  )
}

interface SheetProps extends ReinforcementsProps {
  visible: boolean
  onClose: () => void
}

/**
 * sheetStaysClosed is the comparison that memo uses here, so it decides from the old and new props
 * whether a render is skipped. A tactic's pill finds out whether it can be pressed by a trial run:
 * if toggling returns the very same battle object, nothing would change and the pill is disabled.
 */
const ReinforcementsSheet = memo(function ReinforcementsSheet(props: SheetProps) {
  useThemeRepaint()
  const { visible, battle, gang, onClose } = props
  const { fighters, tactics = [] } = gang
  const isThere = (id: string) => battle.crew.some(({ fighterId }) => fighterId === id)
  // Tactics are matched by name, not by id, so two gang tactics of the same name both show as in
  // hand once one of them is. A battle without a tactics list has none in hand.
  const isInHand = (tactic: string) => battle.tactics?.some(({ name }) => name === tactic) ?? false
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="battle"
      title={tr('Reinforcements')}
    >
      <View style={rowStyles.roomy}>
        <Labelled tone="muted" label={tr('Crew')}>
          {availableFighters(fighters).map((fighter) => (
            <FighterChoice
              key={fighter.id}
              fighter={fighter}
              chosen={isThere(fighter.id)}
              disabled={!mayToggleCrew(battle, fighter)}
              onPress={() => gangs.editBattle((now) => toggleCrew(now, fighter))}
            />
          ))}
        </Labelled>
        {tactics.length > 0 && (
          <Labelled tone="muted" label={tr('Gang Tactics')}>
            <View style={rowStyles.pills}>
              {tactics.map((tactic) => (
                <Pill
                  key={tactic.id}
                  label={tactic.name}
                  on={isInHand(tactic.name)}
                  disabled={toggleTacticInHand(battle, tactic) === battle}
                  onPress={() => gangs.editBattle((now) => toggleTacticInHand(now, tactic))}
                />
              ))}
            </View>
          </Labelled>
        )}
      </View>
    </CrusadeSheet>
  )
}, sheetStaysClosed)
