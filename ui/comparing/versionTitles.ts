/*
 * Builds the heading over one version of a file from its side, the kind of comparison, its commit
 * and its text. An empty text stands for a missing file, and the side decides whether that reads
 * as new or deleted. Without a commit the title is a plain one; with a commit, its short hash, age
 * and author become the detail, and its full hash, message and date the note.
 */
import type { CommitDetails, CompareType } from '../../common/git/records.ts';
import { getText } from '../../config/texts/getText.ts';
import type { ComparedSide } from './comparedFile.ts';

interface Version {
  readonly side: 'left' | 'right';
  readonly compareType: CompareType;
  readonly commit: CommitDetails | undefined;
  /** Empty where the version has no such file. */
  readonly text: string;
}

/** What stands over a version of a file. */
export const describeVersion = ({ side, compareType, commit, text }: Version, now = Date.now()): ComparedSide => {
  // The older version lacks a file that is new. Of two in conflict, neither is older.
  const isNew = !text && side === 'left' && compareType !== 'conflicts';
  // Holds for an empty right side, and in a conflict for an empty left side as well.
  const isDeleted = !text && !isNew;
  if (!commit) {
    const deleted = isDeleted ? getText('MODEL_COMPARISON_VIEW__DELETED_FILE') : '';
    return {
      title: `${deleted}${getText(getPlainTitle(side, compareType))}`,
      ...(isNew && { detail: getText('MODEL_COMPARISON_VIEW__PREVIEW_NOT_AVAILABLE_NEW') }),
    };
  }

  const { hash, message, author, date } = commit;
  const moment = new Date(date);
  const time = formatAge(now - moment.getTime());
  // A new file gets no notice of its own here: it has the same title as a file that is there.
  return {
    title: getText(isDeleted ? 'MODEL_COMPARISON_VIEW__DELETED_IN_COMMIT' : 'MODEL_COMPARISON_VIEW__IN_COMMIT'),
    detail: `${hash.slice(0, 7)} ${getText('MODEL_COMPARISON_VIEW__TIME_AGO_BY', { time, author })}`,
    note: [
      getText('MODEL_COMPARISON_VIEW__COMMIT_ID_AND_MESSAGE', { commitId: hash, commitMessage: message }),
      moment.toLocaleString('en-US', dateFormat),
    ].join('\n'),
  };
};

/**
 * The left side has one title for all kinds of comparison; the kind matters on the right alone.
 */
const getPlainTitle = (side: Version['side'], compareType: CompareType) => {
  if (side === 'left') return 'MODEL_COMPARISON_VIEW__CURRENT';
  return compareType === 'commit' ? 'MODEL_COMPARISON_VIEW__UNCOMMITTED' : 'MODEL_COMPARISON_VIEW__INCOMING';
};

const dateFormat = {
  day: 'numeric',
  month: 'short',
  year: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  hour12: false,
} as const;

/** In seconds, the largest first. */
const units = [
  ['year', 31_557_600],
  ['month', 2_629_800],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
] as const;

/** In its largest unit: "3 days". */
const formatAge = (milliseconds: number): string => {
  // A commit dated after now, as with clocks that disagree, counts as 0 seconds old.
  const seconds = Math.max(0, milliseconds / 1000);
  // The first unit that fits is the largest: 200,000 seconds are less than a month but more than a
  // day, so 2.3 days become "2 days". Below one second none fits, and seconds are the fallback.
  // Rounding comes after the choice, so 3599 seconds read "60 minutes".
  const [unit, length] = units.find(([, each]) => seconds >= each) ?? units[5];
  return (seconds / length).toLocaleString('en', {
    style: 'unit',
    unit,
    unitDisplay: 'long',
    maximumFractionDigits: 0,
  });
};
