/*
 * Renders the starting places of a file dialog as a list of buttons. The places are requested once
 * after mounting and kept in local state, so the list stays empty until they arrive. A click only
 * hands the path to the caller, and the folder that comes back as a property marks the current
 * button.
 */
import { useEffect, useState } from 'react';
import type { Place } from '../../../../common/channels/files.ts';
import { getTargetText } from '../../../../config/texts/getText.ts';
import { Icon, type IconName } from '../../../look/Icon.tsx';
import { useWindowDispatch, useWording } from '../../hooks.tsx';
import { readPlaces } from './folderRequests.ts';

interface PlacesProps {
  readonly folder: string | undefined;
  readonly onOpen: (path: string) => void;
}

/** Where people start from: their own folders and the disks. */
export const Places = ({ folder, onOpen }: PlacesProps) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const [places, setPlaces] = useState<readonly Place[]>([]);
  useEffect(() => void dispatch(readPlaces()).then(setPlaces), [dispatch]);

  return (
    <nav className="file-places" aria-label={getTargetText(wording, 'FILE_DIALOG___PLACES')}>
      {places.map(({ name, path }, index) => (
        <button
          key={path}
          type="button"
          className="list-row file-row"
          title={path}
          aria-current={path === folder}
          onClick={() => onOpen(path)}
        >
          <Icon name={getIcon(path, index)} />
          <span className="name">{name}</span>
        </button>
      ))}
    </nav>
  );
};

const getIcon = (path: string, index: number): IconName => {
  // Position wins over the path: a first place at "/" still gets the house.
  if (index === 0) return 'house';
  // A bare disk such as "C:\" matches, "C:\Users" does not.
  return path === '/' || /^[A-Z]:\\$/.test(path) ? 'hardDrive' : 'folder';
};
