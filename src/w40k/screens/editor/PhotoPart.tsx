import { tg } from '@/i18n/content'
import { AddPhotoButton } from '@/photos/buttons'
import { copiesInList, copyKeyFor } from '@/photos/listPhotos'
import type { UnitPartProps } from './unitPartProps'

/** Button with which the player adds their own picture of the unit. */
export const PhotoPart = ({ roster, unit }: UnitPartProps) => (
  <AddPhotoButton
    photoKey={copyKeyFor(roster, unit)}
    title={tg(unit.name)}
    copies={copiesInList(roster, unit)}
  />
)
