/*
 * Starts services that the app can do without at first, and renders the update and telemetry
 * components. Mounting this component is what starts them, so it must stay mounted for its effects
 * and children to work.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { startSupportReminder } from '@/app-services/tips/reminder'
import { UpdateNotice } from '@/app-services/updates/UpdateNotice'
import { UpdateRequiredGate } from '@/app-services/updates/UpdateRequiredGate'
import { cacheAppForOffline } from '@/platform/appUpdates'
import { requestPersistentStorage } from '@/platform/requestPersistentStorage'
import { held } from '@/sync/dataOnDevice'
import { loadRulesRef } from '@/w40k/screens/rules/rulesSettings'
import { TelemetryGate } from './TelemetryGate'

export default function LateServices() {
  // The selector reduces the store to a boolean, so changes that leave it the same don't render
  // this again.
  const isInUse = useStore(held, (kinds) => Object.values(kinds).some(Boolean))
  useEffect(() => {
    if (isInUse) requestPersistentStorage()
  }, [isInUse])
  useEffect(() => {
    cacheAppForOffline()
    startSupportReminder()
    void loadRulesRef()
  }, [])
  return (
    <>
      <UpdateNotice />
      <UpdateRequiredGate />
      <TelemetryGate />
    </>
  )
}
