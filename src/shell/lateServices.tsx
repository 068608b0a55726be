import { useEffect } from 'react'
import { UpdateNotice } from '@/app-services/updates/UpdateNotice'
import { UpdateRequiredGate } from '@/app-services/updates/UpdateRequiredGate'
import { keepAppHere } from '@/platform/appUpdates'
import { TelemetryGate } from './TelemetryGate'

export default function LateServices() {
  useEffect(keepAppHere, [])
  return (
    <>
      <UpdateNotice />
      <UpdateRequiredGate />
      <TelemetryGate />
    </>
  )
}
