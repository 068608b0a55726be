import { useEffect } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { storage } from '@/platform/storage'
import { onSyncedPrefStored, showStoredPrefs } from '@/prefs/pref'
import { installPrefsCloud, onRemotePrefs, setPrefsUser, syncPrefs, touchPrefs } from '@/prefs/prefsSync'
import { onForeground } from '@/sync/times'

installPrefsCloud(storage)
onSyncedPrefStored(touchPrefs)
onRemotePrefs(showStoredPrefs)

/** Connects the preference sync to the preferences, to the signed-in user and to the app's return. */
export function PrefsCloudBridge() {
  const userId = useAuth().user?.id ?? null
  useEffect(() => setPrefsUser(userId), [userId])
  useEffect(() => onForeground(() => void syncPrefs('foreground')), [])
  return null
}
