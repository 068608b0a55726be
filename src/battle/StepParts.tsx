import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { AccentButton } from '@/ui/AccentButton'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'

// Parts of the panel that guides the player through a battle with alternating activations.

export const BattleStep = ({ title, children }: { title: string; children: ReactNode }) => (
  <Panel accent title={title}>
    <View style={rowStyles.roomy}>{children}</View>
  </Panel>
)

export const StepCaption = ({ children }: { children: string }) => (
  <Text variant="caption" tone="muted">
    {children}
  </Text>
)

/** Undoes the last activation or step, ours or theirs; undefined if there is none. */
type OnUndo = (() => void) | undefined

export const UndoLast = ({ onUndo }: { onUndo: OnUndo }) =>
  onUndo && (
    <AccentButton variant="ghost" title={tr('Undo')} style={rowStyles.half} onPress={singleTap(onUndo)} />
  )

interface ActivatingProps {
  name: string
  /** Cancels the activation, in case the player has tapped the wrong model. */
  onUndo: () => void
}

/** Names our model that is activating. */
export const ActivatingModel = ({ name, onUndo }: ActivatingProps) => (
  <View style={rowStyles.row}>
    <Text variant="heading" numberOfLines={2} style={rowStyles.name}>
      {tr('{name} Activating', { name })}
    </Text>
    <AccentButton size="sm" variant="ghost" title={tr('Undo')} onPress={singleTap(onUndo)} />
  </View>
)

interface OurTurnProps {
  caption: string
  /** Whether the other side has anybody left to activate. */
  theyCan: boolean
  onUndo: OnUndo
  onTheyActivated: () => void
}

export const OurTurn = ({ caption, theyCan, onUndo, onTheyActivated }: OurTurnProps) => (
  <>
    <Text variant="heading">{tr('Your Turn to Activate')}</Text>
    <StepCaption>{caption}</StepCaption>
    <View style={rowStyles.buttons}>
      <UndoLast onUndo={onUndo} />
      {theyCan && (
        <AccentButton
          variant="ghost"
          title={tr('They Activated Instead')}
          style={rowStyles.half}
          onPress={singleTap(onTheyActivated)}
        />
      )}
    </View>
  </>
)

interface TheirTurnProps {
  caption: string
  onUndo: OnUndo
  onTheyActivated: () => void
  /** Reminders for the enemy's activation. */
  children: ReactNode
}

export const TheirTurn = ({ caption, onUndo, onTheyActivated, children }: TheirTurnProps) => (
  <>
    <Text variant="heading">{tr('Their Turn to Activate')}</Text>
    <StepCaption>{caption}</StepCaption>
    <View style={rowStyles.buttons}>
      <UndoLast onUndo={onUndo} />
      <AccentButton
        title={tr('They Activated')}
        style={rowStyles.half}
        onPress={singleTap(onTheyActivated)}
      />
    </View>
    <Labelled tone="muted" label={tr('Remember')}>
      {children}
    </Labelled>
  </>
)
