/*
 * Finds what the query of a materialized view contains that its database refuses, such as other
 * views, joins or sorting. The query's tokens and its list of sources show what is there, and a
 * table by dialect then decides what counts.
 */
import { indexById } from '../../../model/indexById.ts';
import { findSources } from './describeView.ts';
import { splitIntoTokens } from './expressions.ts';
import type { DdlJob } from './provider.ts';
import { readClauses } from './queries.ts';
import type { SqlView } from './sqlObjects.ts';
import type { SpokenDialect } from './vocabulary/findForeign.ts';

/** What the query of a materialized view has, and the database refuses there. */
export const listRefusedParts = (job: DdlJob, view: SqlView): readonly string[] => {
  const { key } = job.provider.speaker;
  // In SQL Server, only an index makes the difference.
  if (!view.properties.materialized || (key === 'mssql' && view.indexes.length === 0)) return [];
  const tokens = splitIntoTokens(view.selectStatement);
  const sources = findSources(job, view);
  // The word before JOIN decides, so `LEFT JOIN` and `LEFT OUTER JOIN` both match. A view without
  // query text falls back to its optional sources.
  const isOuter = view.selectStatement
    ? tokens.some(
        (token, place) => /^join$/i.test(token) && /^(?:left|right|full|outer)$/i.test(tokens[place - 1] ?? ''),
      )
    : view.sources.some(({ isOptional }) => isOptional);
  const views = sources.filter(
    ({ id, properties }) =>
      id !== view.id && indexById(job.model.views).has(id) && !(properties.materialized && key === 'redshift'),
  );
  // A part that isn't found gets no key, so the lookup below skips it.
  const parts = {
    ...(views.length > 0 && { views: views.map(({ name }) => name).join(', ') }),
    ...(isOuter && { outerJoins: 'OUTER JOIN' }),
    ...(sources.length > 1 && { joins: 'JOIN' }),
    ...(readClauses(tokens).some(({ clause }) => clause === 'order') && { order: 'ORDER BY' }),
  };
  return refused[key].flatMap((part) => parts[part] ?? []);
};

/**
 * The order here is that of the result. Redshift lists no joins, so two tables alone refuse
 * nothing there.
 */
const refused: Readonly<Record<SpokenDialect, readonly ('views' | 'joins' | 'outerJoins' | 'order')[]>> = {
  mssql: ['views', 'outerJoins', 'order'],
  snowflake: ['views', 'joins', 'order'],
  redshift: ['views', 'order'],
};
