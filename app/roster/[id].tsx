export { RosterEditorScreen as default } from '@/w40k/screens/editor/RosterEditorScreen'
