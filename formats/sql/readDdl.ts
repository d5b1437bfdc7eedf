import { getText } from '../../config/texts/getText.ts';
import type { DdlRequest, DdlWarning, ParsedDdl } from './parsedDdl.ts';
import { createReadFailure } from '../reading/readFailure.ts';
import type { Reader } from '../reading/reader.ts';
import { DdlParsingError } from './ddlParsingError.ts';
import { findDialect, getDefaultDialect, type SqlDialect, sqlDialects } from './dialectNames.ts';
import { parseDdl } from './parseDdl.ts';
import { convertTableDataToModel } from './toModel/convertTableDataToModel.ts';

const title = 'Error reading DDL file';

/** A script of any dialect as parts of a model of any target. */
export const readDdl: Reader = async ({ file, target, model, earlier, options, report }) => {
  const name = options.dialect ?? getDefaultDialect(target);
  const dialect = findDialect(name);
  if (!dialect) {
    throw createReadFailure(
      `There is no dialect "${name}". Choose one of ${sqlDialects.map(({ key }) => key).join(', ')}.`,
    );
  }

  const ddl = await file.readText();
  if (ddl.trim() === '') throw createReadFailure(getText(target, 'READING___EMPTY_FILE'), { title });
  const parsed = await parse({ ddl, typeOfDb: dialect.key, appTarget: target.target.link }, dialect.title);
  report(`found ${parsed.tableList.length} tables and ${parsed.views.length} views`);

  const warnings = [...checkDialect(ddl, parsed, dialect), ...parsed.warnings];
  return convertTableDataToModel({ parsed: { ...parsed, warnings }, dialect, target, model, earlier });
};

/** Read as another dialect, a routine may go on to the end of the script, and take all tables behind it along. */
const checkDialect = (ddl: string, { tableList }: ParsedDdl, { title }: SqlDialect): readonly DdlWarning[] => {
  const written = countCreated(ddl);
  if (written <= 2 * tableList.length) return [];
  const message = `The script creates ${written} tables, but read as ${title} it has ${tableList.length}. Check the dialect.`;
  return [{ message }];
};

/** Without those that it drops again. */
const countCreated = (ddl: string): number => {
  const left = new Set<string>();
  const changes = ddl.matchAll(/^(?:(create) (?:[a-z]+ ){0,3}|drop )table (?:if (?:not )?exists )?([^\s(;]+)/gim);
  for (const [, isCreated, name = ''] of changes) {
    if (isCreated) left.add(name.toLowerCase());
    else left.delete(name.toLowerCase());
  }
  return left.size;
};

const parse = async (request: DdlRequest, dialectTitle: string): Promise<ParsedDdl> => {
  try {
    return await parseDdl(request);
  } catch (error) {
    if (!(error instanceof DdlParsingError)) throw error;
    const { line, column, notParsedText, antlrMessage } = error;
    const excerpt = notParsedText && `\n${notParsedText.replaceAll(/\s+/g, ' ')}`;
    throw createReadFailure(
      `The script can't be read as ${dialectTitle}: ${antlrMessage}. Check the dialect, and the script at this place.${excerpt}`,
      { title, place: { line, column: column + 1 } },
    );
  }
};
