import { useEffect } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { storage } from '@/platform/storage'
import { onSyncedPrefStored, reloadPrefsInAllWindows } from '@/prefs/pref'
import { installPrefsCloud, onRemotePrefs, setPrefsUser, syncPrefs, touchPrefs } from '@/prefs/prefsSync'
import { onForeground } from '@/sync/times'

installPrefsCloud(storage)
onSyncedPrefStored(touchPrefs)
onRemotePrefs(reloadPrefsInAllWindows)

/** Tells the preference sync who is signed in, and syncs whenever the player returns to the app. */
export function PrefsCloudBridge() {
  const userId = useAuth().user?.id ?? null
  useEffect(() => setPrefsUser(userId), [userId])
  useEffect(() => onForeground(() => void syncPrefs('foreground')), [])
  return null
}
