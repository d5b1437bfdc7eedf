import { Fragment } from 'react';
import { printCommand, type GitStep } from '../../../common/git/actions.ts';
import { findText } from '../../../config/texts/getText.ts';

/** Thousands of files would hide the command that they are for. */
const mostPaths = 20;

/** A command whose branch or tag isn't named yet would do nothing. */
const isComplete = ({ commands }: GitStep): boolean =>
  commands.length > 0 && commands.every(({ args }) => !args.includes(''));

/** The commands that git is given, for people who know git or want to learn it. */
export const CommandList = ({ steps }: { readonly steps: readonly GitStep[] }) => (
  <dl className="git-commands">
    {steps.filter(isComplete).map(({ label, commands }) => (
      <Fragment key={label}>
        <dt className="secondary">{findText(undefined, label)}</dt>
        {commands.map(({ args, paths }) => {
          const line = printCommand({ args, ...(paths && { paths: paths.slice(0, mostPaths) }) });
          return (
            <dd key={line} className="code">
              {paths && paths.length > mostPaths ? `${line} …` : line}
            </dd>
          );
        })}
      </Fragment>
    ))}
  </dl>
);
