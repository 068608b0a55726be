/*
 * Lets players propose changes to the page of a club or venue, and lets the people who can edit
 * that page answer them. Both exported panels work through the `page` they are given: its `busy`
 * flag disables the buttons that answer, edit or withdraw, and its `run` and `act` carry out the
 * service calls. Answering and withdrawing go through `run`, with nothing done here about the
 * outcome. Sending goes through `act`, since the sheet must know whether to close or to show an
 * error. The typed text lives in a draft, which is forgotten once the suggestion is sent or
 * cancelled.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { formatBattleDate } from '@/battle/battleDate'
import { playerLabel } from '@/community/labels'
import { CHANGE_REQUEST_MAX, CHANGE_REQUEST_MIN } from '@/community/permissions'
import type { ChangeRequest } from '@/community/records'
import {
  answerChangeRequest,
  requestChange,
  type SuggestionTarget,
  withdrawChangeRequest,
} from '@/community/service/suggestions'
import type { LoadedPage } from '@/community/useLoadedPage'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { dayOfTime } from '@/ui/dates'
import { Field } from '@/ui/Field'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import type { SheetProps } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'

// Changes that players suggest for the page of a club or a venue.

type Page = Pick<LoadedPage<unknown>, 'busy' | 'run' | 'act'>

/**
 * Renames the author's fields to those that `playerLabel` reads. `tr` is called on each use, not
 * once when the module loads.
 */
const authorOf = ({ authorName, authorHandle }: ChangeRequest) =>
  playerLabel({ displayName: authorName, username: authorHandle }, tr('A player'))

/** Suggested changes, shown to the people who can edit the page. */
export function SuggestedChanges({ requests, page }: { requests: readonly ChangeRequest[]; page: Page }) {
  // Without requests the whole panel is left out, heading included, instead of showing a count of
  // 0.
  if (!requests.length) return null
  // Both buttons of a row end up here and differ only in the status. `page.busy` is shared, so
  // while one answer is running the buttons of all rows are disabled.
  const answer = (id: string, status: 'done' | 'dismissed') =>
    void page.run(() => answerChangeRequest(id, status))
  return (
    <FormPanel title={tr('Suggested Changes')} headerRight={requests.length}>
      {requests.map((request) => {
        const { id, message, createdAt } = request
        return (
          <View key={id} style={rowStyles.column}>
            <Text variant="caption" tone="muted">
              {`${authorOf(request)} · ${formatBattleDate(dayOfTime(createdAt))}`}
            </Text>
            <Text>{message}</Text>
            <View style={rowStyles.row}>
              <AccentButton
                size="sm"
                variant="outline"
                title={tr('Done')}
                disabled={page.busy}
                onPress={() => answer(id, 'done')}
              />
              <AccentButton
                size="sm"
                variant="ghost"
                title={tr('Dismiss')}
                disabled={page.busy}
                onPress={() => answer(id, 'dismissed')}
              />
            </View>
          </View>
        )
      })}
    </FormPanel>
  )
}

interface SuggestionProps {
  target: SuggestionTarget
  /** The reader's own suggestion, if it is still open. */
  mine: ChangeRequest | undefined
  page: Page
  eyebrow: string
  /** Says who gets the suggestion. */
  caption: string
}

/**
 * Lets players who don't run the page suggest a change to it. While their suggestion is open, the text `waiting` takes
 * the place of the button.
 */
export function SuggestChange({ waiting, ...suggestion }: SuggestionProps & { waiting: string }) {
  // `waiting` has been split off in the parameter list, so what is left is exactly the props that
  // the sheet needs.
  const { mine, page } = suggestion
  // There is a single sheet, 'change'. Edit and Suggest a Change both open it, and whether it
  // starts with text depends on `mine` alone.
  const sheet = useSheetController<'change'>()
  return (
    <>
      {mine ? (
        <>
          <Text variant="bodySm" tone="muted">
            {waiting}
          </Text>
          <View style={rowStyles.row}>
            <AccentButton
              size="sm"
              variant="outline"
              title={tr('Edit')}
              disabled={page.busy}
              {...sheet.way('change')}
            />
            <AccentButton
              size="sm"
              variant="ghost"
              title={tr('Take It Back')}
              disabled={page.busy}
              onPress={() => void page.run(() => withdrawChangeRequest(mine.id))}
            />
          </View>
        </>
      ) : (
        <View style={rowStyles.row}>
          <AccentButton size="sm" variant="ghost" title={tr('Suggest a Change')} {...sheet.way('change')} />
        </View>
      )}
      <SheetHost of={sheet}>
        {(_, isOpen) => <SuggestionSheet {...suggestion} visible={isOpen} onClose={sheet.close} />}
      </SheetHost>
    </>
  )
}

/**
 * Form for a new suggestion or for editing the open one. Both are sent by the same call, which
 * gets the target and the text but no id of an earlier suggestion.
 */
function SuggestionSheet(props: SuggestionProps & SheetProps) {
  const { target, mine, page, eyebrow, caption, visible, onClose } = props
  // State without a setter keeps the first value, so `before` stays the same object on every
  // render, even if the page reloads and `mine` changes while the sheet is mounted.
  const [before] = useState({ text: mine?.message ?? '' })
  // The values of the target are joined with commas: a target with the values a and b gets the key
  // "change a,b". Suggestions for different targets thus don't share a draft.
  const draft = useDraft(`change ${Object.values(target)}`, before, before)
  const { text } = draft.form
  const [problem, setProblem] = useState<string>()
  // Clears the old message first, so that a second attempt doesn't show the error of the first. If
  // `act` gives no result, neither branch runs: the sheet stays open and the draft is kept.
  const send = async () => {
    setProblem(undefined)
    const result = await page.act(() => requestChange(target, text))
    if (result?.error) setProblem(result.error)
    else if (result) close()
  }
  // Forgets the draft before closing. The sheet's `onCancel` and a successful send use this,
  // whereas its `onClose` gets the plain callback and so leaves the draft alone.
  const close = () => {
    draft.forget()
    onClose()
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      onCancel={close}
      icon="community"
      eyebrow={eyebrow}
      title={tr('Suggest a Change')}
      caption={caption}
      primary={{
        title: tr('Send'),
        disabled: text.trim().length < CHANGE_REQUEST_MIN,
        onPress: () => void send(),
      }}
    >
      <DraftNotice of={draft} />
      <Field
        multiline
        label={tr('What should change?')}
        placeholder={tr('What should change?')}
        maxLength={CHANGE_REQUEST_MAX}
        value={text}
        onChangeText={(typed) => draft.change({ text: typed })}
      />
      <Notice tone="danger" text={problem} />
    </CrusadeSheet>
  )
}
