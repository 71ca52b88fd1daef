/*
 * Shows one assessment as a tile whose menu leads to viewing, renaming, mailing and deleting. One
 * state says which of the menu and the dialogs is open, and a chosen entry either runs at once or
 * moves that state on to its dialog. Renaming and deleting go through `save`, which gets the
 * parent's callback to run afterwards. As long as the server's list of copies is not here, both
 * take an extra step for a copy that this device may not know.
 */
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { useRef, useState } from 'react';
import { fileNameOf, unnamed } from '../../model/assessments/assessment';
import {
  type AssessmentFileRecord,
  Assessments,
  type KnownAssessment,
} from '../../model/assessments/assessments.client';
import { phoneShell } from '../../platform/phone-shell';
import { ConfirmDeleteDialog } from '../../ui/confirm-delete';
import { save } from '../../ui/kit/saving';
import { Tile } from '../../ui/tiles';
import { EmailDialog, RenameDialog, useAddress } from './assessment-dialogs';
import { sendName } from './sending';

interface RowInputs {
  fileObj: AssessmentFileRecord;
  /** Whether the server has told of its copies. Before that a file may have one that this device doesn't know. */
  isLinked: boolean;
  nameToShow: string;
  onViewAssessment: () => void;
  onRenameFile: () => void;
  onDeleteFile: () => void;
}

/**
 * A record without a date can be viewed and deleted, but is offered neither a new name nor
 * mailing.
 */
const isKnown = (file: AssessmentFileRecord): file is KnownAssessment => file.date !== undefined;

/** One assessment, and what can be done with it. */
export function AssessmentFileRow({
  fileObj,
  isLinked,
  nameToShow,
  onViewAssessment,
  onRenameFile,
  onDeleteFile,
}: RowInputs) {
  // One value for all four, so at most one of them is open; `undefined` means none.
  const [open, setOpen] = useState<'menu' | 'name' | 'email' | 'delete'>();
  // Kept in the row and not in the dialog, so an address survives the dialog's closing. Each row
  // has its own.
  const address = useAddress();
  // What the menu is anchored to. It is empty in the first render, but the menu opens only after a
  // tap, when the element exists.
  const place = useRef<HTMLDivElement>(null);
  const close = () => setOpen(undefined);
  const isPhone = phoneShell.files !== undefined;
  const { customName } = fileObj;

  const rename = (name: string) =>
    save(
      async () => {
        const renamed = isKnown(fileObj) ? await Assessments.rename(fileObj, name) : undefined;
        // The server's list hasn't come yet, so the renamed record may lack its copy; `sendName`
        // gets it to see to the name there.
        if (renamed && !isLinked) sendName(renamed);
        return renamed;
      },
      onRenameFile,
      'The assessment could not be renamed. Please try again.',
    );
  const remove = () =>
    save(
      async () => {
        // Before the server's list is here, `linked` is asked for the record to delete. If it
        // gives none, nothing is removed.
        const file = isLinked || !isKnown(fileObj) ? fileObj : await Assessments.linked(fileObj);
        // Any falsy answer becomes `undefined`, the one value by which `save` is told here that
        // nothing was done.
        return (file && (await Assessments.remove(file))) || undefined;
      },
      onDeleteFile,
      'The assessment could not be deleted. Please try again.',
    );
  const table = async () => {
    // Compared with `undefined`, since an empty text is still a table.
    const text = await Assessments.tableOf(fileObj);
    return text === undefined
      ? undefined
      : { name: isKnown(fileObj) ? fileNameOf(fileObj) : fileObj.fileInfo.name, table: text };
  };
  // In a browser a file with a date offers View and Email; on a phone it offers all four. A file
  // without a date offers View and Delete on a phone, and only View in a browser.
  const entries = [
    { text: 'View', run: onViewAssessment, isShown: true },
    { text: 'Rename', run: () => setOpen('name'), isShown: isPhone && isKnown(fileObj) },
    { text: 'Email', run: () => setOpen('email'), isShown: isKnown(fileObj) },
    { text: 'Delete', run: () => setOpen('delete'), isShown: isPhone },
  ];

  return (
    <div ref={place} className="assessments__tile">
      <Tile
        content={
          <>
            {customName && customName !== unnamed && <strong>{customName}</strong>}
            <span>{nameToShow}</span>
          </>
        }
        onTouchTap={() => setOpen('menu')}
      />
      <Menu anchorEl={place.current} open={open === 'menu'} onClose={close}>
        {entries
          .filter(({ isShown }) => isShown)
          .map(({ text, run }) => (
            <MenuItem
              key={text}
              onClick={() => {
                // The order matters: `run` may open a dialog through the same state, and a later
                // `close` would shut it at once.
                close();
                run();
              }}
            >
              {text}
            </MenuItem>
          ))}
      </Menu>
      {open === 'name' && <RenameDialog close={close} rename={rename} />}
      {open === 'email' && <EmailDialog close={close} address={address} table={table} />}
      <ConfirmDeleteDialog
        dialogTitle="Assessment"
        dialogBodyText="Are you sure you want to delete this assessment?"
        showConfirmDelete={open === 'delete'}
        updateConfirmDialog={(isOpen) => setOpen(isOpen ? 'delete' : undefined)}
        onConfirmDelete={remove}
      />
    </div>
  );
}
