import { useEffect } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { storage } from '@/platform/storage'
import { installPrefsCloud, setPrefsUser, syncPrefs } from '@/prefs/prefsSync'
import { onForeground } from '@/sync/cloudSync'

installPrefsCloud(storage)

/** Connects the preference sync to the device's storage, to the signed-in user and to the app's return. */
export function PrefsCloudBridge() {
  const userId = useAuth().user?.id ?? null
  useEffect(() => setPrefsUser(userId), [userId])
  useEffect(() => onForeground(() => void syncPrefs('foreground')), [])
  return null
}
