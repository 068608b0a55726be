import { NavigationContext } from 'expo-router/react-navigation'
import { memo, use, useEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from './AccentButton'
import { BottomSheet } from './BottomSheet'
import { FadingLayer } from './FadingLayer'
import { createHostStack } from './hostStack'
import { SheetHeader } from './SheetHeader'
import { SheetScrollView } from './SwipeSheet'
import { Text } from './Text'
import { useShortScreen } from './useLargeText'
import { useSheetHead } from './useSheetHead'

export interface ConfirmButton {
  text: string
  /** The action of the "cancel" button also runs if the player closes the dialog. */
  style?: 'cancel' | 'destructive'
  onPress?: () => void
}

export interface ConfirmRequest {
  eyebrow?: string
  title?: string
  message?: string
  /** If missing or empty, there is a single "OK". */
  buttons?: ConfirmButton[]
  /** Runs once the dialog is over, even if the player never answered it. */
  onEnd?: () => void
}

const hosts = createHostStack<(request: ConfirmRequest) => void>()

/** Shows a message or a question in a dialog over the page in front. The buttons' `onPress` gives the answer. */
export function confirm(request: ConfirmRequest): void {
  const show = hosts.top()
  if (show) show(request)
  else leave(request)
}

/** A message whose page has closed, until another page is in front. */
let waiting: ConfirmRequest | undefined

/** Called when the page closes: a question is cancelled, but a mere message is shown on the next page. */
function leave(request: ConfirmRequest): void {
  const isQuestion = (request.buttons?.length ?? 0) > 1
  if (isQuestion) end(request, cancelButton(request))
  else {
    waiting?.onEnd?.()
    waiting = request
    showWaiting()
  }
}

function showWaiting(): void {
  const show = waiting && hosts.top()
  if (!waiting || !show) return
  const request = waiting
  waiting = undefined
  show(request)
}

const cancelButton = ({ buttons }: ConfirmRequest) => buttons?.find(({ style }) => style === 'cancel')

function end(request: ConfirmRequest, answer?: ConfirmButton): void {
  answer?.onPress?.()
  request.onEnd?.()
}

/** Shows the dialogs that `confirm` opens while the surrounding page is in front. */
export const ConfirmHost = memo(function ConfirmHost() {
  useThemeRepaint()
  const navigation = use(NavigationContext)
  const [shown, setShown] = useState<ConfirmRequest>()
  const [turn, setTurn] = useState(0)
  const open = useRef<ConfirmRequest>(undefined)

  const [{ show, close, putAway, moveOn }] = useState(() => {
    /** Closes the dialog and returns its request, but only once, so that the request can't be answered twice. */
    const take = () => {
      const request = open.current
      open.current = undefined
      setShown(undefined)
      return request
    }
    const close = (answer: (request: ConfirmRequest) => ConfirmButton | undefined) => {
      const request = take()
      if (request) end(request, answer(request))
    }
    return {
      close,
      putAway() {
        close(cancelButton)
        // Use a new sheet for the next question: the player may have dragged this one out of sight.
        setTurn((now) => now + 1)
      },
      moveOn: () => {
        const request = take()
        if (request) leave(request)
      },
      show(request: ConfirmRequest) {
        const replaced = open.current
        open.current = request
        setShown(request)
        replaced?.onEnd?.()
      },
    }
  })

  useEffect(() => {
    const unfollow = hosts.follow(show, navigation)
    showWaiting()
    return unfollow
  }, [show, navigation])
  useEffect(() => navigation?.addListener('focus', showWaiting), [navigation])
  useEffect(() => navigation?.addListener('blur', moveOn), [navigation, moveOn])

  const page = useRef(navigation)
  page.current = navigation
  useEffect(
    () => () => {
      const request = open.current
      open.current = undefined
      if (!request) return
      // If the page is still in front, only a modal on it has closed: show the modal's open question on the page.
      if (page.current?.isFocused()) confirm(request)
      else leave(request)
    },
    [],
  )

  return (
    <FadingLayer visible={shown !== undefined} onRequestClose={putAway}>
      {shown && (
        <BottomSheet key={turn} onClose={putAway} testID="confirm">
          <Question request={shown} onAnswer={(button) => close(() => button)} />
        </BottomSheet>
      )}
    </FadingLayer>
  )
})

interface QuestionProps {
  request: ConfirmRequest
  onAnswer: (button: ConfirmButton) => void
}

function Question({ request: { eyebrow, title = '', message, buttons }, onAnswer }: QuestionProps) {
  const answers = buttons?.length ? buttons : [{ text: tr('OK') }]
  const isCancel = ({ style }: ConfirmButton) => style === 'cancel'
  const ordered = [...answers.filter((button) => !isCancel(button)), ...answers.filter(isCancel)]
  // Shorten the head and put the answers side by side if the message would otherwise have no line left, as in landscape
  // with large texts.
  const isTight = useShortScreen(300)
  const head = isTight ? (
    <Text variant="heading" accessibilityRole="header">
      {title}
    </Text>
  ) : (
    <SheetHeader eyebrow={eyebrow ?? tr('CONFIRM')} title={title} />
  )
  const { above, within } = useSheetHead(head)
  return (
    <>
      {message ? above : head}
      {message ? (
        <SheetScrollView style={styles.message} contentContainerStyle={styles.texts}>
          {within}
          <Text variant="bodySm" tone="secondary">
            {message}
          </Text>
        </SheetScrollView>
      ) : null}
      <View style={[styles.buttons, isTight && styles.beside]}>
        {ordered.map((button, index) => (
          <AccentButton
            key={index}
            title={button.text}
            fullWidth
            style={isTight && styles.answer}
            variant={VARIANTS[button.style ?? 'answer']}
            accentColor={button.style === 'destructive' ? Palette.danger : undefined}
            // Ignore a second tap, which could hit a button of the next question.
            onPress={singleTap(() => onAnswer(button))}
          />
        ))}
      </View>
    </>
  )
}

const VARIANTS = { cancel: 'ghost', destructive: 'outline', answer: 'solid' } as const

const styles = themedSheet(() => ({
  message: { marginTop: Spacing.one },
  texts: { gap: Spacing.two },
  buttons: { marginTop: Spacing.three, gap: Spacing.two },
  beside: { flexDirection: 'row', flexWrap: 'wrap' },
  answer: { flexGrow: 1 },
}))
