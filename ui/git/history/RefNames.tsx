/*
 * Renders the first three refs of a commit as labels, with an icon for those of type `tag`, and
 * folds the rest into a count whose tooltip lists their names, one to a line.
 */
import tagIcon from 'lucide-static/icons/tag.svg?raw';
import type { HistoryRef } from '../../../common/git/records.ts';
import { Icon } from '../../look/Icon.tsx';
import { LongName } from '../../look/LongName.tsx';
import { getLaneStyle } from './HistoryGraph.tsx';

/**
 * With five refs, three labels and `+2` appear; with three or fewer, there is no count.
 */
const mostNames = 3;

/** The branches and tags that stand at a commit, in the colour of their line. */
export const RefNames = ({ refs }: { readonly refs: readonly HistoryRef[] }) => (
  <>
    {refs.slice(0, mostNames).map(({ name, type, color }) => (
      <span key={`${type} ${name}`} className="tag git-ref" title={name} data-type={type} style={getLaneStyle(color)}>
        {type === 'tag' && <Icon name={{ drawing: tagIcon }} />}
        <span className="name">
          <LongName name={name} />
        </span>
      </span>
    ))}
    {refs.length > mostNames && (
      <span
        className="count"
        title={refs
          .slice(mostNames)
          .map(({ name }) => name)
          .join('\n')}
      >
        {`+${refs.length - mostNames}`}
      </span>
    )}
  </>
);
