import { useEffect } from 'react'
import { useStore } from 'zustand'
import { startReminder } from '@/app-services/tips/reminder'
import { UpdateNotice } from '@/app-services/updates/UpdateNotice'
import { UpdateRequiredGate } from '@/app-services/updates/UpdateRequiredGate'
import { keepAppHere } from '@/platform/appUpdates'
import { keepStored } from '@/platform/keepStored'
import { held } from '@/sync/held'
import { loadRulesRef } from '@/w40k/screens/rules/rulesSettings'
import { TelemetryGate } from './TelemetryGate'

export default function LateServices() {
  const isInUse = useStore(held, (kinds) => Object.values(kinds).some(Boolean))
  useEffect(() => {
    if (isInUse) keepStored()
  }, [isInUse])
  useEffect(() => {
    keepAppHere()
    startReminder()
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
