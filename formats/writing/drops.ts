import { getText, type TextKey } from '../../config/texts/getText.ts';
import type { ScriptJob } from './writer.ts';

type Choices = Pick<ScriptJob, 'kind' | 'options'>;

/** Where a person can choose, statements that lose data are comments until they do. */
export const appliesDrops = ({ kind, options }: Choices): boolean => {
  const choices = getDropOptions(kind);
  return choices.length === 0 || choices.some(({ id }) => options.additionalOptions?.[id] === true);
};

export const getDropOptions = ({ additionalOptions = [] }: ScriptJob['kind']) =>
  additionalOptions.filter((option) => option.isDropInStatements);

/**
 * For whoever runs the script, and whoever wonders where the statements are.
 * @param withoutThem what becomes of them until somebody wants them
 */
export const tellDrops = (job: Choices, withoutThem: TextKey = 'SCRIPTS___DELETES_IN_COMMENTS'): string => {
  const { origin, isAppliedByCommand } = job.options;
  if (appliesDrops(job)) return getText(isAppliedByCommand ? 'APPLYING___DELETES_DATA' : 'SCRIPTS___DELETES_DATA');

  const options = getDropOptions(job.kind).map(({ id, name }) =>
    origin === 'terminal' || isAppliedByCommand ? `--option=${id}` : `The option "${name}"`,
  );
  return getText(withoutThem, { option: options[0] ?? '' });
};
