import type { ComponentType } from 'react'
import { Modal, type ModalProps } from 'react-native'

export interface SystemWindowProps extends ModalProps {
  /** A browser builds it unseen until it opens for the first time; `showWindow` finds it by this id. */
  ahead?: string
}

export const SystemWindow: ComponentType<SystemWindowProps> = Modal
