import Modal, { type ModalProps } from '@mui/material/Modal';
import { useLayer } from './layer';

/** What lies under each menu and list of choices, by the theme: a step back closes them, and the screen stays. */
export function MenuRoot({ ownerState: _, ...modal }: ModalProps & { ownerState?: unknown }) {
  useLayer(modal.open, () => modal.onClose?.({}, 'escapeKeyDown'));
  return <Modal {...modal} />;
}
