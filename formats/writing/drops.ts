import { getText } from '../../config/texts/getText.ts';
import type { ScriptJob } from './writer.ts';

type Choices = Pick<ScriptJob, 'kind' | 'options'>;

/** Where a person can choose, statements that lose data are comments until they do. */
export const appliesDrops = ({ kind, options }: Choices): boolean => {
  const choices = getDropOptions(kind);
  return choices.length === 0 || choices.some(({ id }) => options.additionalOptions?.[id] === true);
};

export const getDropOptions = ({ additionalOptions = [] }: ScriptJob['kind']) =>
  additionalOptions.filter((option) => option.isDropInStatements);

/** For whoever runs the script, and whoever wonders where the statements are. */
export const tellDrops = (job: Choices): string => {
  if (appliesDrops(job)) return getText(undefined, 'SCRIPTS___DELETES_DATA');

  const options = getDropOptions(job.kind).map(({ id, name }) =>
    job.options.origin === 'terminal' ? `--option=${id}` : `The option "${name}"`,
  );
  return getText(undefined, 'SCRIPTS___DELETES_IN_COMMENTS', { option: options[0] ?? '' });
};
