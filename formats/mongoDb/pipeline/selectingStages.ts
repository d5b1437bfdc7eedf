import { isRecord, ownValue } from '../../../model/objects.ts';
import { isOff } from '../../writing/javaScript.ts';
import { isNested, type Stage } from './shape.ts';

/** Whether the stage only chooses or sorts documents, and doesn't change their fields. */
const isSelecting = (stage: Stage): boolean => Object.keys(stage).every((name) => selecting.has(name));

const selecting = new Set(['$match', '$sort', '$limit', '$skip', '$sample']);

/** Splits the stages at the projection that closes them. Without such a projection, all of them come before. */
export const splitStages = (stages: readonly Stage[]) => {
  const last = stages.findLastIndex((stage) => !isSelecting(stage));
  const isProjected = isRecord(stages[last]?.['$project']);
  return isProjected
    ? { isProjected, before: stages.slice(0, last), after: stages.slice(last + 1) }
    : { isProjected, before: stages, after: [] };
};

interface Projections {
  readonly wanted: Stage;
  /** The projection that the stages behind it were written for. */
  readonly given: Stage;
}

/**
 * A new projection, and the selecting stages behind it. Fields that those stages read stay in the projection even if
 * the view no longer has them, and are taken out at the end. Otherwise the view would show other documents, or none.
 */
export const projectAround = (stages: readonly Stage[], projections: Projections): readonly Stage[] => {
  const { kept, hidden } = projectReadFields(
    projections,
    listNames(stages).map((path) => path.split('.')),
  );

  return [{ $project: kept }, ...stages, ...(hidden.length > 0 ? [{ $project: exclude(hidden) }] : [])];
};

const exclude = (paths: readonly string[]): Stage => Object.fromEntries(paths.map((path) => [path, 0]));

/** Everything that may be the path of a field: keys, and texts behind a "$". */
const listNames = (value: unknown): readonly string[] => {
  if (typeof value === 'string') return value.startsWith('$') ? [value.slice(1)] : [];
  if (Array.isArray(value)) return value.flatMap(listNames);
  return isRecord(value) ? Object.entries(value).flatMap(([key, member]) => [key, ...listNames(member)]) : [];
};

const projectReadFields = (
  { wanted, given }: Projections,
  paths: readonly (readonly string[])[],
): { readonly kept: Stage; readonly hidden: readonly string[] } => {
  const kept = new Map(Object.entries(wanted));
  const hidden = [];
  for (const [name, value] of Object.entries(given)) {
    // An empty path reads the whole document.
    const below = paths.filter(([first = name]) => first === name).map((path) => path.slice(1));
    const present = ownValue(wanted, name);
    // Stored paths, such as "address.city", are only kept if the view still has everything in the document.
    const isStored = Object.entries(wanted).some(([path, own]) => path.startsWith(`${name}.`) && !isOff(own));
    if (below.length === 0 || value === 0 || isStored) continue;

    if (present === undefined || present === 0 || isOff(present)) {
      kept.set(name, value);
      hidden.push(name);
    } else if (isNested(value) && isNested(present)) {
      const inner = projectReadFields({ wanted: present, given: value }, below);
      kept.set(name, inner.kept);
      hidden.push(...inner.hidden.map((path) => `${name}.${path}`));
    }
  }
  return { kept: Object.fromEntries(kept), hidden };
};
