import { useLocalSearchParams } from 'expo-router'
import { useDeferredValue, useMemo, useRef, useState } from 'react'
import { type ScrollView, View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions, themeForMode } from '@/theme/factionThemes'
import { AccentScope, useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { IconButton } from '@/ui/IconButton'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Segments } from '@/ui/Segments'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { AddAttackerButton } from '@/ui/simulator/AttackerRow'
import { SwapSides } from '@/ui/simulator/SwapSides'
import { useEditionId } from '@/w40k/data/edition'
import { KeywordsOfEdition } from '@/w40k/datasheets/KeywordsOfEdition'
import { togetherView } from '@/w40k/threat/compare'
import type { EffectToggle } from '@/w40k/threat/offers'
import type { ResolvedSide } from '@/w40k/threat/sides'
import { addAttacker, editAttacker, editedAttackerIndex, removeAttacker } from '@/w40k/threat/state'
import { Attackers } from './Attackers'
import { NoResultHint } from './NoResultHint'
import { factionOfSide, type PickerKind, pickerForNextChoice, type SideInfo } from './options'
import { toggledSituation } from './patches'
import { AttackResults, AttackSummary, hasResult } from './Results'
import { RuleSheet } from './RuleSheet'
import { type AttackRole, type CardActions, SideCard } from './SideCard'
import { SidePicker } from './SidePicker'
import { resetThreatState, type ThreatParams, useThreatState } from './screenState'
import { useMatchup } from './useMatchup'

/** The open picker: which side it is for, and what it picks. */
type Question = `${AttackRole} ${PickerKind}`

const PHASES = ['shooting', 'fight'] as const

/** The combat simulator: what one unit does to another. */
export function ThreatRangeScreen() {
  const params = useLocalSearchParams() as ThreatParams
  // Render the figures and the top of the page first, and the rest afterwards.
  const complete = useDeferredValue(true, false)
  const [state, change] = useThreatState(params)
  const match = useMatchup(state, params.dr, complete)
  const { attacker, defender, run, comparison, lists } = match
  const { rows, together } = comparison
  const edition = useEditionId()
  const themeOf = useSideTheme()
  const [wantsTogether, setWantsTogether] = useState(false)
  const picker = useSheetController<Question>()
  const rule = useSheetController<EffectToggle>()
  const page = useRef<ScrollView>(null)
  /**
   * Set when the player picks the first target. The attacker's weapons and rules then appear above the target's card
   * and push it down, so the page scrolls to the card.
   */
  const followsTarget = useRef(false)

  const { phase, situation } = state
  const locked = params.lock === '1'
  const editing = editedAttackerIndex(state)
  const several = rows.length > 1
  const asked = {
    attacker: useSideInfo({ edition, lists, setup: state.attacker, resolved: attacker }),
    defender: useSideInfo({ edition, lists, setup: state.defender, resolved: defender }),
  }
  const themes = {
    attacker: themeOf(factionOfSide(asked.attacker)),
    defender: themeOf(factionOfSide(asked.defender)),
  }

  const asOne = several && wantsTogether && together && hasResult(run) ? together : null
  const shown = useMemo(() => {
    const names = rows.map((row) => ({
      label: row.resolved?.unit.name ?? tr('Choose a Unit'),
      run: row.run,
    }))
    return asOne && run ? togetherView(run, asOne, names) : run
  }, [asOne, run, rows])
  const nameOf = (side: ResolvedSide | null) => tg(side?.unit.name ?? '')
  const matchup = tr('{v} vs {v2}', {
    v: asOne ? tr('All Together') : nameOf(attacker),
    v2: nameOf(defender),
  })

  const actions = useMemo<CardActions>(
    () => ({
      patch: (who, fields) => change((now) => ({ ...now, [who]: { ...now[who], ...fields } })),
      flag: (flag) => change((now) => ({ ...now, situation: toggledSituation(now.situation, flag) })),
      ask: (who, kind) => picker.way(`${who} ${kind}`),
      showRule: (toggle) => rule.way(toggle).onPress(),
    }),
    [change, picker, rule],
  )
  const add = () => {
    change(addAttacker)
    // The new attacker comes from the same list or faction as the previous one, so ask only for what is still missing,
    // usually the unit.
    actions.ask('attacker', pickerForNextChoice(asked.attacker, locked)).onPress()
  }
  const card = { run, phase, situation, locked, complete, actions }

  return (
    <KeywordsOfEdition>
      <Screen
        scrollViewRef={page}
        stickyHeader={
          <View style={styles.head}>
            <ScreenHeader
              overline={tr('Combat Simulator')}
              title={tr('Threat Range')}
              right={
                <IconButton
                  icon="trash"
                  label={tr('Start Over')}
                  onPress={() => change(() => resetThreatState(params))}
                />
              }
            />
            <Segments
              options={PHASES.map((value) => ({
                value,
                label: value === 'shooting' ? tr('Shooting') : tr('Fight'),
              }))}
              value={phase}
              onChange={(next) => change((now) => ({ ...now, phase: next }))}
            />
            {hasResult(shown) && (
              <AccentScope {...themes.attacker}>
                <AttackSummary run={shown} />
              </AccentScope>
            )}
          </View>
        }
        overlays={
          <>
            <SheetHost of={picker}>
              {(question, isOpen) => {
                const [who, kind] = question.split(' ') as [AttackRole, PickerKind]
                return (
                  <AccentScope {...themes[who]}>
                    <SidePicker
                      open={isOpen}
                      kind={kind}
                      asked={asked[who]}
                      onClose={picker.close}
                      onPatch={(fields) => {
                        followsTarget.current = who === 'defender' && !run
                        actions.patch(who, fields)
                      }}
                    />
                  </AccentScope>
                )
              }}
            </SheetHost>
            <SheetHost of={rule}>
              {(toggle, isOpen) => <RuleSheet toggle={toggle} visible={isOpen} onClose={rule.close} />}
            </SheetHost>
          </>
        }
      >
        <AccentScope {...themes.attacker}>
          {hasResult(shown) ? (
            <AttackResults run={shown} matchup={matchup} />
          ) : (
            <NoResultHint match={match} />
          )}
          {several && (
            <Attackers
              rows={rows.map((row) => ({
                name: row.resolved?.unit.name,
                accent: themeOf(factionOfSide({ lists, setup: row.ui, resolved: row.resolved })).accent,
                run: row.run,
              }))}
              together={together}
              editing={editing}
              togetherOn={asOne !== null}
              onEdit={(at) => {
                setWantsTogether(false)
                change((now) => editAttacker(now, at))
              }}
              onRemove={(at) => change((now) => removeAttacker(now, at))}
              onTogether={() => setWantsTogether(true)}
            />
          )}
          <SideCard
            key={editing}
            who="attacker"
            number={several ? editing + 1 : undefined}
            asked={asked.attacker}
            {...card}
          />
          <AddAttackerButton count={rows.length} onPress={add} />
        </AccentScope>
        <SwapSides
          left={themes.attacker.accent}
          right={themes.defender.accent}
          onSwap={() => change((now) => ({ ...now, attacker: now.defender, defender: now.attacker }))}
        />
        <AccentScope {...themes.defender}>
          <View
            onLayout={({ nativeEvent: { layout } }) => {
              if (!run || !followsTarget.current) return
              // Until the page is complete, keep scrolling to the defender's card: on a slow phone, parts that render
              // late may still push the card down.
              followsTarget.current = !complete
              page.current?.scrollTo({ y: layout.y - Spacing.three, animated: false })
            }}
          >
            <SideCard who="defender" asked={asked.defender} {...card} />
          </View>
        </AccentScope>
      </Screen>
    </KeywordsOfEdition>
  )
}

/** Returns the same record while its fields stay the same. */
function useSideInfo({ edition, lists, setup, resolved }: SideInfo): SideInfo {
  return useMemo(() => ({ edition, lists, setup, resolved }), [edition, lists, setup, resolved])
}

/** The colours of a faction, or those of the app if there is none. */
function useSideTheme() {
  const { faction, mode } = useFactionTheme()
  return (factionId: string | undefined) => {
    const own = factionId ? Factions[factionId] : undefined
    const { accent, accentBright: bright } = own ? themeForMode(own, mode) : faction
    return { accent, bright }
  }
}

const styles = themedSheet(() => ({ head: { gap: Spacing.two } }))
