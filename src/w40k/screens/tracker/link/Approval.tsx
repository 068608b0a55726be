/*
 * Handles both ends of a change that needs the other player's consent. A request from the other
 * phone opens a sheet with two answers, and the chosen one goes back through the engine's
 * `answerRequest`. If the player's own request was declined, an effect clears it and shows a
 * notice. `ApprovalSheet` takes its request and callback as props, so it can also be shown without
 * an engine.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { confirm } from '@/ui/confirm'
import { Overlay } from '@/ui/Overlay'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useHadTimeToSee } from '@/ui/useHadTimeToSee'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattleChangeRequest } from '@/w40k/battle/engine/link'
import { useBattleSession } from '../useSession'

/** Asks the player to approve a change that the other phone wants, and tells them if their own request was declined. */
export function Approval() {
  const { incomingRequest, answerRequest } = useBattleEngine((engine) => ({
    incomingRequest: engine.incomingRequest,
    answerRequest: engine.answerRequest,
  }))
  // Called before the sheet is rendered and independent of it, so a refusal is reported even when
  // no request has come in.
  useDeclined()
  return <ApprovalSheet request={incomingRequest} onAnswer={answerRequest} />
}

function useDeclined() {
  const { outgoingDeclined, clearOutgoing } = useBattleEngine((engine) => ({
    outgoingDeclined: engine.outgoingDeclined,
    clearOutgoing: engine.clearOutgoing,
  }))
  const opponent = useBattleSession(({ opponentName }) => opponentName)
  usePageEffect(() => {
    if (!outgoingDeclined) return
    // Cleared before the notice is shown. If the mark stayed set, the effect would show the notice
    // again whenever one of its dependencies changed, such as the opponent's name.
    clearOutgoing()
    // An empty name falls back to a general wording, so the message never starts with a gap.
    const v = opponent || tr('Your opponent')
    confirm({
      title: tr('Not Approved'),
      message: tr('{v} declined the change. The game is exactly as it was.', { v }),
    })
  }, [outgoingDeclined, clearOutgoing, opponent])
}

interface ApprovalSheetProps {
  /**
   * The sheet is visible exactly while this is set. Whoever passes it must remove it after the
   * answer, because the sheet doesn't hide itself.
   */
  request?: BattleChangeRequest
  onAnswer: (approved: boolean) => void
}

/** A sheet that stays open until the request is answered. */
export function ApprovalSheet({ request, onAnswer }: ApprovalSheetProps) {
  // Both close handlers are empty and the sheet isn't dismissible, so a back gesture can't leave
  // the other player without an answer.
  return (
    <Overlay visible={request !== undefined} onRequestClose={() => {}}>
      {request && (
        <BottomSheet scrollsWhole dismissible={false} onClose={() => {}} testID="approval">
          <SheetHeader
            accent={Palette.warning}
            eyebrow={request.kind === 'rewind' ? tr('GO BACK A PHASE?') : tr('CHANGE THE BATTLE SETUP?')}
            title={tg(request.title)}
            caption={tr('{from} is asking. It only happens if you agree.', { from: request.from })}
          />
          {request.lines.map((line, at) => (
            <Text key={at} variant="bodySm">{`• ${line}`}</Text>
          ))}
          <Answers key={request.id} onAnswer={onAnswer} />
        </BottomSheet>
      )}
    </Overlay>
  )
}

/**
 * Keyed by the request's id where it is used. A new request that replaces an open one therefore
 * mounts fresh buttons, and the wait in `useHadTimeToSee` starts over.
 */
function Answers({ onAnswer }: Pick<ApprovalSheetProps, 'onAnswer'>) {
  // Both buttons stay disabled until this turns true, so a tap aimed at what was on the screen
  // before can't answer a request that the player hasn't read.
  const seen = useHadTimeToSee()
  return (
    <View style={[rowStyles.buttons, styles.answers]}>
      <AccentButton
        variant="outline"
        title={tr('DECLINE')}
        accentColor={Palette.danger}
        disabled={!seen}
        onPress={() => onAnswer(false)}
      />
      <AccentButton
        title={tr('Approve')}
        disabled={!seen}
        onPress={() => onAnswer(true)}
        style={rowStyles.half}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  answers: { marginTop: Spacing.three },
}))
