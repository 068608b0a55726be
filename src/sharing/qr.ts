export { type QrLevel, type QrSymbol, qrModules } from '@/ui/qr'
