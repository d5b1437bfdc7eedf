import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { isRecord } from '../../model/objects.ts';
import { findFieldById } from '../fieldIndex.ts';
import { getNameInDatabase } from '../items/idToNames.ts';

type Row = Readonly<Record<string, unknown>>;

/** A part of a key whose column is gone. A person removes it, if the rest is meant as a key. */
export const isLostPart = (row: unknown): row is Row => isRecord(row) && row['isLost'] === true;

/**
 * What stays of a part when its column goes. Without it, the key of a table would only get shorter, and refuse rows that
 * are right. Nothing for documents, where keys have no such meaning.
 */
export const toLostPart = (target: TargetConfigs, item: TreeItem, { keyId }: Row): Row | undefined =>
  getWrittenDialect(target) && typeof keyId === 'string'
    ? { name: getNameInDatabase(findFieldById(item, keyId) ?? {}), isLost: true }
    : undefined;

/** A key that has lost all of its parts has nothing to say any more. */
export const withoutLostAlone = <Part>(parts: readonly Part[]): readonly Part[] =>
  parts.every(isLostPart) ? [] : parts;
