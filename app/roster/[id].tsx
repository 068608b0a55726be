export { RosterEditorScreen as default } from '@/screens/editor/RosterEditorScreen'
