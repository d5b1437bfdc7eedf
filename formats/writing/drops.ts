import { getText, type TextKey } from '../../config/texts/getText.ts';
import type { ScriptJob } from './writer.ts';

type Choices = Pick<ScriptJob, 'kind' | 'options'>;

/** Whether statements that lose data are written. If a person can choose, they are comments by default. */
export const appliesDrops = ({ kind, options }: Choices): boolean => {
  const choices = getDropOptions(kind);
  return choices.length === 0 || choices.some(({ id }) => options.additionalOptions?.[id] === true);
};

export const getDropOptions = ({ additionalOptions = [] }: ScriptJob['kind']) =>
  additionalOptions.filter((option) => option.isDropInStatements);

/**
 * Explains whether the script deletes data, for the person who runs it or misses the statements.
 * @param withoutThem the text if the statements are comments
 */
export const explainDrops = (job: Choices, withoutThem: TextKey = 'SCRIPTS___DELETES_IN_COMMENTS'): string => {
  const { origin, isAppliedByCommand } = job.options;
  if (appliesDrops(job)) return getText(isAppliedByCommand ? 'APPLYING___DELETES_DATA' : 'SCRIPTS___DELETES_DATA');

  const options = getDropOptions(job.kind).map(({ id, name }) =>
    origin === 'terminal' || isAppliedByCommand ? `--option=${id}` : `The option "${name}"`,
  );
  return getText(withoutThem, { option: options[0] ?? '' });
};
