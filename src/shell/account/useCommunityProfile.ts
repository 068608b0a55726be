import { useState } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { changedFields, isEmptyPatch } from '@/community/changes'
import type { CommunitySettings, HomeBase, ProfileExtras } from '@/community/records'
import { communitySettingsAvailable } from '@/community/service/lookups'
import {
  getCommunitySettings,
  getMyProfileExtras,
  listHomes,
  removeHome,
  updateCommunitySettings,
  updateMyProfileExtras,
} from '@/community/service/profiles'
import { tr } from '@/i18n/tr'
import { forgetDraft, keepDraft, readDraft } from '@/prefs/drafts'
import { usePageEffect } from '@/ui/pageOpening'

type Profile = Required<ProfileExtras>
type Fields = Profile & CommunitySettings

const NO_PROFILE: Profile = {
  bio: '',
  homeCity: '',
  factionId: '',
  shareGames: 'none',
  discoverable: true,
}
const NO_SETTINGS: CommunitySettings = { shareEachGame: false, friendsSeeEvents: false }

/**
 * Returns only the fields that `shape` has, since `fields` combines those of the profile with those of its settings.
 */
const pick = <T extends object>(fields: T, shape: T): T =>
  Object.fromEntries(Object.keys(shape).map((key) => [key, fields[key as keyof T]])) as T

export interface ProfileMessage {
  text: string
  success?: boolean
}

/**
 * The profile that other players see, while it is being edited. Edits are kept apart from the profile that was read, so
 * that a late answer doesn't overwrite what was typed. Whatever couldn't be read is not written either.
 */
export function useCommunityProfile(userId: string) {
  const { refreshProfile } = useAuth()
  const [profile, setProfile] = useState<Profile>()
  const [settings, setSettings] = useState<CommunitySettings>()
  /**
   * False if the settings for sharing games and events aren't supported by the service or couldn't be read. True until
   * that is known, so that the page keeps room for them.
   */
  const [hasSettings, setHasSettings] = useState(true)
  const [homes, setHomes] = useState<HomeBase[]>()
  const [edits, setEdits] = useState<Partial<Fields>>({})
  const [begun, setBegun] = useState(false)
  const [saving, setSaving] = useState(false)
  const [message, setMessage] = useState<ProfileMessage>()
  const [unread, setUnread] = useState(false)
  const [reading, setReading] = useState(1)

  const place = `profile:${userId}`
  /**
   * Shows the profile that was read, with unsaved edits from the last visit. These are ignored if another device has
   * changed the profile since.
   */
  function takeUp(read: Profile): void {
    const left = readDraft(place, read)
    setProfile(read)
    setBegun(left !== undefined)
    setEdits((now) => ({ ...left, ...now }))
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: read again each time that the player asks for it
  usePageEffect(() => {
    let gone = false
    /** Applies data that was read, unless the page has been left. */
    const apply = <T>(read: Promise<{ data: T | null }>, take: (data: T) => void) =>
      void read.then(({ data }) => {
        if (data && !gone) take(data)
      })
    const readSettings = async () =>
      (await communitySettingsAvailable()) ? getCommunitySettings(userId) : { data: null }
    void getMyProfileExtras(userId).then(({ data, error }) => {
      if (gone) return
      if (data) takeUp({ ...NO_PROFILE, ...data })
      setMessage(error === null ? undefined : { text: error })
      setUnread(error !== null)
    })
    apply(listHomes(userId), setHomes)
    void readSettings().then(({ data }) => {
      if (gone) return
      setHasSettings(data !== null)
      if (data) setSettings(data)
    })
    return () => {
      gone = true
    }
  }, [userId, reading])

  const fields: Fields = { ...NO_PROFILE, ...NO_SETTINGS, ...profile, ...settings, ...edits }
  const { bio, homeCity } = fields
  // Keep only typed text as a draft. A restored choice would look as if it had been saved.
  usePageEffect(() => {
    if (!profile) return
    const typed = changedFields<Partial<Profile>>({ bio, homeCity }, profile)
    if (isEmptyPatch(typed)) forgetDraft(place)
    else keepDraft(place, typed, profile)
  }, [bio, homeCity, profile, place])
  const newProfile = pick<Profile>(fields, NO_PROFILE)
  const newSettings = pick<CommunitySettings>(fields, NO_SETTINGS)
  const profileChanges = changedFields(newProfile, profile ?? newProfile)
  const settingsChanges = changedFields(newSettings, settings ?? newSettings)

  /** Drops the edits that have been saved, but keeps what was typed during the save. */
  const settle = (saved: Partial<Fields>) => {
    setBegun(false)
    setEdits((now) => changedFields(now, saved))
  }

  /**
   * Saves the profile and its settings. The service answers with the whole record, including changes made on another
   * device.
   */
  async function write(): Promise<ProfileMessage> {
    if (!isEmptyPatch(profileChanges)) {
      const { data, error } = await updateMyProfileExtras(userId, profileChanges)
      if (error !== null) return { text: error }
      setProfile({ ...NO_PROFILE, ...data })
      settle(newProfile)
    }
    if (!isEmptyPatch(settingsChanges)) {
      const { data, error } = await updateCommunitySettings(userId, settingsChanges)
      if (error !== null) return { text: error }
      setSettings(data)
      settle(newSettings)
    }
    return { text: tr('Saved.'), success: true }
  }

  return {
    fields,
    begun,
    startAnew() {
      setBegun(false)
      setEdits({})
    },
    homes,
    message,
    saving,
    /** True if the profile couldn't be read, and so can't be saved either. */
    unread,
    readAgain() {
      setReading((count) => count + 1)
      void refreshProfile()
    },
    hasSettings,
    canSave:
      !saving && profile !== undefined && !(isEmptyPatch(profileChanges) && isEmptyPatch(settingsChanges)),
    edit: (patch: Partial<Fields>) => setEdits((now) => ({ ...now, ...patch })),

    async save() {
      setSaving(true)
      setMessage(undefined)
      setMessage(await write())
      setSaving(false)
    },

    async letGo(home: HomeBase) {
      const { error } = await removeHome(userId, home)
      if (error !== null) setMessage({ text: error })
      else setHomes((now) => now?.filter((other) => other !== home))
    },
  }
}
