/*
 * Lists the finished steps of a git operation on pages, each with an icon for its result and the
 * text of its label. The message of a failed step is shown as a tooltip on its row. The list is
 * marked as ordered by time for the page bar.
 */
import { findText, getText } from '../../../config/texts/getText.ts';
import type { GitOperationStatus } from '../../../common/git/records.ts';
import { Icon, type IconName } from '../../look/Icon.tsx';
import { PagedList } from './PagedList.tsx';

/**
 * Typed by the results themselves, so a new result can't be added without giving it an icon here.
 */
const signs: Readonly<Record<GitOperationStatus['result'], readonly [icon: IconName, className: string]>> = {
  success: ['circleCheck', 'icon success'],
  empty: ['minus', 'icon'],
  error: ['circleX', 'icon error'],
};

/** What the icons say, for people who hear the steps. */
const results = { success: 'MODAL_WINDOW___SUCCESS', empty: undefined, error: 'MODAL_WINDOW___ERROR' } as const;

interface StepListProps {
  readonly label: string;
  readonly statuses: readonly GitOperationStatus[];
}

/** What was done, step by step, and where it stopped. */
export const StepList = ({ label, statuses }: StepListProps) => (
  <PagedList label={label} items={statuses} isByTime>
    {({ label: text, result, error }) => {
      const [icon, className] = signs[result];
      // Undefined for an empty result, so that nothing extra is read out for a step with that
      // result.
      const said = results[result];
      return (
        <li key={text} className="list-row" title={error?.message}>
          <Icon name={icon} className={className} />
          {said && <span className="unseen">{getText(said)}</span>}
          <span className="name">{findText(undefined, text)}</span>
        </li>
      );
    }}
  </PagedList>
);
