import { readNumber } from '../../common/readNumber.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getPropertiesOfType } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { hasDefaultsOfColumns, readTruth } from '../../modelling/fieldTypes/defaultValues.ts';
import { getParentType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isJsonType } from '../../modelling/fieldTypes/jsonTypes.ts';
import { readBinaryLiteral, readTextLiteral } from './textLiterals.ts';
import { asDefault } from './writing/defaults.ts';

/** The one form in which a model has a default, however a script or a person has written it: `u` for `'u'`. */
export const spellDefault = (
  target: TargetConfigs,
  { type, childType = type }: { readonly type: string; readonly childType?: string | undefined },
  text: string,
): unknown => {
  const isScript = checkFeature(target, 'enableForwardEngineering.ddl');
  const family = getParentType(target, childType);
  const bytes = isScript && family === 'binary' && text.length < 4000 ? readBinaryLiteral(text) : undefined;
  if (bytes) return bytes;
  const quoted = text.length < 4000 ? readTextLiteral(text) : undefined;
  const value = quoted ?? text;
  // SQL Server converts an empty text to this.
  if (quoted === '' && family === 'numeric') return 0;
  if (quoted === '' && family === 'boolean') return false;
  // `(0)::numeric` and `0::numeric` are plain numbers, and so is SQL Server's `$0.00`.
  if (family === 'numeric' && /^(?:true|false)$/i.test(value)) return Number(/^t/i.test(value));
  if (family === 'numeric') return readNumber(value.replace(/^[$(]?([-\d.]+)\)?(?:::[\w ]+)?$/, '$1')) ?? value;
  if (family === 'boolean') return readTruth(value) ?? value;
  return quoted !== undefined && hasDefaultsOfColumns(target) ? asDefault(value) : value;
};

/** The same for a field whose default somebody has typed, in a target that writes SQL. */
export const withSpelledDefault = <Item extends TreeItem>(target: TargetConfigs, item: Item): Item => {
  const { default: typed, type = '' } = item;
  const isOfColumn = checkFeature(target, 'enableForwardEngineering.ddl') && !isJsonType(target, typeOf(item));
  if (typeof typed !== 'string' || typed === '' || !isOfColumn) return item;
  const isChosen = getPropertiesOfType(target, typeOf(item)).some(
    ({ fieldKeyword, fieldType }) => fieldKeyword === 'default' && fieldType === 'select',
  );
  const value = isChosen ? typed : spellDefault(target, { type, childType: item.childType }, typed);
  return value === typed ? item : { ...item, default: value };
};
