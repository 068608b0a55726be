import { type ReactNode, use, useMemo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { MarkToggle } from '@/ui/MarkToggle'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { lossRows, type ModelsLeft, standing } from '@/w40k/battle/rules/modelLosses'
import { ModelCount } from '../shared/ModelCount'
import { canRecordDestruction, DimmedContext, markedUnitOf, useDestroyedMembers } from './destroyedMembers'
import { memberName, type ShownDatasheet } from './sheet'

interface MemberProps {
  sheet: ShownDatasheet
  /** Index of the member in the unit. */
  at: number
}

const rowsOf = ({ view }: ShownDatasheet, at: number) => {
  const { modelLoadouts, size } = view.members[at]!.state
  return lossRows(modelLoadouts, size)
}

/** How many of the member's models are still in the battle; undefined for a single model. */
export function useModelsLeft(sheet: ShownDatasheet, at: number): ModelsLeft | undefined {
  const { play } = sheet
  const losses = useBattleEngine(({ modelsLost }) => (play.reads ? modelsLost[play.side] : undefined))
  return useMemo(() => {
    if (!sheet.play.reads) return undefined
    const now = standing(losses, markedUnitOf(sheet, at), rowsOf(sheet, at), sheet.view.members[at]!.dead)
    return now.total < 2 ? undefined : now
  }, [sheet, at, losses])
}

/** For each loadout, gives the handlers that take a model with that loadout off the table, or bring one back. */
function useModelSteps(sheet: ShownDatasheet, at: number) {
  const stepModelLoss = useBattleEngine((engine) => engine.stepModelLoss)
  if (!canRecordDestruction(sheet, at)) return () => ({})
  const step = (loadout: string, by: 1 | -1) => () =>
    stepModelLoss(sheet.play.side, markedUnitOf(sheet, at), rowsOf(sheet, at), loadout, by)
  return (loadout: string) => ({ onLose: step(loadout, 1), onRestore: step(loadout, -1) })
}

/** Shown below the member's characteristics: the models that are left, and whether it is destroyed. */
export function MemberLosses(props: MemberProps) {
  const { sheet } = props
  return (
    <View style={styles.marks}>
      <MemberCount {...props} />
      {(sheet.view.family || sheet.play.reads) && !sheet.reference && <DestroyedToggle {...props} />}
    </View>
  )
}

function MemberCount({ sheet, at }: MemberProps) {
  const now = useModelsLeft(sheet, at)
  const steps = useModelSteps(sheet, at)
  if (!now) return null
  const [row, ...others] = now.rows
  return (
    <ModelCount
      left={now.left}
      total={now.total}
      label={tr('MODELS LEFT')}
      name={memberName(sheet.view.members[at]!)}
      {...(row && !others.length && steps(row.key))}
    />
  )
}

/** Name of a group of models. If the unit has several groups, also how many models of this one are left. */
export function LoadoutCount(props: MemberProps & { loadout: string; name: string; head: ReactNode }) {
  const { sheet, at, loadout, name, head } = props
  const now = useModelsLeft(sheet, at)
  const steps = useModelSteps(sheet, at)
  const row = now && now.rows.length > 1 ? now.rows.find(({ key }) => key === loadout) : undefined
  if (!row) return head
  return <ModelCount left={row.left} total={row.count} head={head} name={name} {...steps(loadout)} />
}

function DestroyedToggle({ sheet, at }: MemberProps) {
  const { play, view } = sheet
  const { toggle } = use(DimmedContext)
  const isDestroyed = useDestroyedMembers(sheet)(at)
  const toggleUnitDestroyed = useBattleEngine((engine) => engine.toggleUnitDestroyed)
  // The opponent has marked their own unit as destroyed, so the player can't change it.
  const theirMark = play.reads && !play.writes && view.members[at]!.dead
  const press = () => {
    const { name, uid, list } = markedUnitOf(sheet, at)
    if (canRecordDestruction(sheet, at)) toggleUnitDestroyed(play.side, name, uid, list)
    else toggle(at)
  }
  return (
    <MarkToggle
      text={
        theirMark ? tr('DESTROYED') : isDestroyed ? tr('DESTROYED - TAP TO RESTORE') : tr('MARK DESTROYED')
      }
      on={isDestroyed}
      disabled={theirMark}
      onPress={press}
    />
  )
}

const styles = themedSheet(() => ({ marks: { gap: Spacing.two, marginTop: Spacing.two } }))
