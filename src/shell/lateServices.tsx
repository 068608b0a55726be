import { useEffect } from 'react'
import { startReminder } from '@/app-services/tips/reminder'
import { UpdateNotice } from '@/app-services/updates/UpdateNotice'
import { UpdateRequiredGate } from '@/app-services/updates/UpdateRequiredGate'
import { keepAppHere } from '@/platform/appUpdates'
import { loadRulesRef } from '@/w40k/screens/rules/rulesSettings'
import { TelemetryGate } from './TelemetryGate'

export default function LateServices() {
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
