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
import { useAnswer } from '@/community/useAnswer'
import { useRested } from '@/community/useRested'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { Notice } from '@/ui/Notice'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useClub } from './useClub'

const HANDLE_MAX = 24
const REST_MS = 400

/** Whether another club has or had the handle; null where that can't be told, undefined until it is known. */
function useHandleCheck(handle: string): boolean | null | undefined {
  const { club } = useClub()
  const rested = useRested(handle, REST_MS)
  const due = rested === handle && isValidHandle(handle) && handle !== club.handle
  return useAnswer(due ? handle : undefined, async () => ({
    data: await clubHandleFree(handle, club.id),
    error: null,
  })).data
}

export function HandleButton() {
  const { club, page } = useClub()
  const { id, handle: old } = club
  const [typed, setTyped] = useState('')
  const [open, setOpen] = useState(false)
  const [problem, setProblem] = useState<string>()
  const free = useHandleCheck(open ? typed : '')
  const next = nextHandleChange(club)

  const save = async () => {
    const result = await page.act(() => changeClubHandle(id, typed))
    if (!result?.error) return
    setProblem(result.error)
    setOpen(true)
  }
  const ask = () => {
    setOpen(false)
    const until = new Date(Date.now() + CLUB_HANDLE_COOLDOWN_DAYS * 86_400_000)
    confirm({
      title: tr('Change @{old} to @{new}?', { old, new: typed }),
      message: tr('Links with @{old} keep opening the club. The handle can’t change again until {date}.', {
        old,
        date: handleDateLabel(until),
      }),
      buttons: [
        { text: tr('Change the Handle'), onPress: () => void save() },
        { text: tr('Cancel'), style: 'cancel', onPress: () => setOpen(true) },
      ],
    })
  }
  const warning = () => {
    if (typed && !isValidHandle(typed)) return tr('A handle is 3 to 24 letters, digits or underscores.')
    return free === false ? tr('That handle is taken.') : undefined
  }
  return (
    <>
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Change the Handle')}
        onPress={() => {
          setProblem(undefined)
          setTyped(old)
          setOpen(true)
        }}
      />
      <CrusadeSheet
        visible={open}
        onClose={() => setOpen(false)}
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
                disabled: page.busy || !handleSaveAllowed(typed, club, free),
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
              value={typed}
              onChangeText={(text) => setTyped(normalizeHandle(text))}
            />
            <Text variant="caption" tone="warning" accessibilityLiveRegion="polite">
              {warning()}
            </Text>
          </>
        )}
        <Notice tone="danger" text={problem} />
      </CrusadeSheet>
    </>
  )
}
