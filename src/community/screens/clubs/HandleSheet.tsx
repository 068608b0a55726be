/*
 * A button opens a sheet for changing the club's handle, or for reading when it can next change.
 * The typed handle is normalized, tested for its form and then looked up once typing pauses, and
 * the outcome decides the warning and whether Save is enabled. Save closes the sheet and asks for
 * confirmation, and the request is sent from there. Cancelling or a refusal opens the sheet again
 * with a draft that carries the typed handle, and the error if there is one.
 */
import { useState } from 'react'
import {
  CLUB_HANDLE_COOLDOWN_DAYS,
  handleSaveAllowed,
  isValidHandle,
  nextHandleChange,
  normalizeHandle,
} from '@/community/handles'
import { handleDateLabel } from '@/community/service/answers'
import { changeClubHandle, clubHandleFree } from '@/community/service/clubs'
import { useQuery } from '@/community/useQuery'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { Notice } from '@/ui/Notice'
import { type SheetController, SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useDebounced } from '@/ui/useDebounced'
import { useClub } from './useClub'

const HANDLE_MAX = 24
/**
 * Milliseconds without typing before a handle is looked up.
 */
const REST_MS = 400

/** Whether no other club has or had the handle; null if that can't be checked, undefined until it is known. */
function useHandleCheck(handle: string): boolean | null | undefined {
  const { club } = useClub()
  const rested = useDebounced(handle, REST_MS)
  // The debounced value lags behind the typed one, so they are equal only after a pause. Typing
  // "dice" and then "dice_dojo" within 400 ms asks about "dice_dojo" alone. A malformed handle or
  // the club's present one isn't asked about.
  const due = rested === handle && isValidHandle(handle) && handle !== club.handle
  // Without a key there is no question to ask, so the answer is undefined rather than one for an
  // earlier handle.
  return useQuery(due ? handle : undefined, async () => ({
    data: await clubHandleFree(handle, club.id),
    error: null,
  })).data
}

/** What the sheet opens with. It reopens with the typed handle if the change is cancelled or refused. */
interface Draft {
  handle: string
  /**
   * The error of the refused change. It is absent when the sheet is opened from the button or
   * after Cancel.
   */
  problem?: string
}

export function ChangeHandleButton() {
  const { handle } = useClub().club
  const sheet = useSheetController<Draft>()
  return (
    <>
      <AccentButton fullWidth variant="outline" title={tr('Change the Handle')} {...sheet.way({ handle })} />
      <SheetHost of={sheet}>
        {(draft, isOpen) => <HandleSheet visible={isOpen} draft={draft} sheet={sheet} />}
      </SheetHost>
    </>
  )
}

interface HandleSheetProps {
  visible: boolean
  draft: Draft
  sheet: SheetController<Draft>
}

function HandleSheet({ visible, draft, sheet }: HandleSheetProps) {
  const { club, page } = useClub()
  const { id, handle: old } = club
  // The draft only supplies the first value. From then on the typed text lives in this state,
  // which is why reopening has to pass it back in a new draft.
  const [handle, setHandle] = useState(draft.handle)
  const free = useHandleCheck(handle)
  // If there is a date here, the sheet shows it in place of the text field and offers no Save
  // button.
  const next = nextHandleChange(club)

  const save = async () => {
    const result = await page.act(() => changeClubHandle(id, handle))
    // The sheet is already closed by the time the answer arrives, so an error is shown by opening
    // it again through the controller. Without an error it stays closed.
    if (result?.error) sheet.way({ handle, problem: result.error }).onPress()
  }
  // Closes the sheet before asking. Both ways back, Cancel here and an error in save, must pass
  // the handle on, or the typed text would be replaced by the old one.
  const ask = () => {
    sheet.close()
    // A day has 24 × 60 × 60 × 1000 = 86,400,000 ms. This date comes from the device's clock and
    // is used only in the message.
    const until = new Date(Date.now() + CLUB_HANDLE_COOLDOWN_DAYS * 86_400_000)
    confirm({
      title: tr('Change @{old} to @{new}?', { old, new: handle }),
      message: tr('Links with @{old} keep opening the club. The handle can’t change again until {date}.', {
        old,
        date: handleDateLabel(until),
      }),
      buttons: [
        { text: tr('Change the Handle'), onPress: () => void save() },
        { text: tr('Cancel'), style: 'cancel', onPress: sheet.way({ handle }).onPress },
      ],
    })
  }
  // An empty field gets no warning about its form. Only a definite false counts as taken: null and
  // undefined mean that the answer isn't known, so they give no warning here.
  const warning = () => {
    if (handle && !isValidHandle(handle)) return tr('A handle is 3 to 24 letters, digits or underscores.')
    return free === false ? tr('That handle is taken.') : undefined
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={sheet.close}
      icon="community"
      eyebrow={tr('CLUB')}
      title={tr('Change the Handle')}
      caption={tr(
        'The old link with @{handle} keeps opening the club, and the join QR stays the same. The handle can change once every {days} days.',
        { handle: old, days: CLUB_HANDLE_COOLDOWN_DAYS },
      )}
      primary={
        next
          ? undefined
          : {
              title: tr('Save'),
              disabled: page.busy || !handleSaveAllowed(handle, club, free),
              onPress: ask,
            }
      }
    >
      {next ? (
        <Text>{tr('The handle can change again on {date}.', { date: handleDateLabel(next) })}</Text>
      ) : (
        <>
          <TextField
            autoFocus
            accessibilityLabel={tr('Handle')}
            placeholder={tr('Handle, e.g. dice_dojo')}
            autoCapitalize="none"
            autoCorrect={false}
            returnKeyType="done"
            maxLength={HANDLE_MAX}
            value={handle}
            onChangeText={(text) => setHandle(normalizeHandle(text))}
          />
          <Text variant="caption" tone="warning" accessibilityLiveRegion="polite">
            {warning()}
          </Text>
        </>
      )}
      <Notice tone="danger" text={draft.problem} />
    </CrusadeSheet>
  )
}
