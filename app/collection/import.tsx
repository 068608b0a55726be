export { CollectionImport as default } from '@/shell/CollectionImport'
