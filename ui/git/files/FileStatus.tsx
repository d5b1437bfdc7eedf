/*
 * Shows a file's status as an icon with its text, and holds the icons that the status filter uses
 * too. Without a status, as for an unchanged file, nothing is drawn.
 */
import modifiedIcon from 'lucide-static/icons/circle-alert.svg?raw';
import deletedIcon from 'lucide-static/icons/circle-minus.svg?raw';
import addedIcon from 'lucide-static/icons/circle-plus.svg?raw';
import conflictIcon from 'lucide-static/icons/zap.svg?raw';
import type { GitFileStatus } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { Icon, type IconName } from '../../look/Icon.tsx';
import { statusTexts } from './filesFilters.ts';

/**
 * The Record type demands an icon for each GitFileStatus, so a new status doesn't compile until it
 * has one here.
 */
export const statusIcons: Readonly<Record<GitFileStatus, IconName>> = {
  added: { drawing: addedIcon },
  modified: { drawing: modifiedIcon },
  conflict: { drawing: conflictIcon },
  deleted: { drawing: deletedIcon },
};

/** The status of a file. Only a conflict stands out, since nothing else needs the person. */
export const FileStatus = ({ status }: { readonly status: GitFileStatus | undefined }) =>
  status && (
    <span className="git-file-status">
      <Icon name={statusIcons[status]} className={status === 'conflict' ? 'icon warning' : 'icon'} />
      {getText(statusTexts[status])}
    </span>
  );
