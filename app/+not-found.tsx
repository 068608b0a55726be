export { UnknownAddress as default } from '@/shell/UnknownAddress'
