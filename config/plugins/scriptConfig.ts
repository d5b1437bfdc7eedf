import { isRecord, textOf } from '../../model/objects.ts';

type Values = Readonly<Record<string, unknown>>;

/**
 * Removes invalid values, since menus and panels use these settings whenever they are drawn: a mistake in a plugin's
 * file must only cost an entry, not the window.
 */
export const readScriptConfig = (config: Values): Values =>
  onlyUsable(config, {
    ...texts('name', 'extension', 'filterName', 'mode', 'ddlType'),
    feLevelSelector: record,
    numberOfDocumentsOptions: record,
    splitView: (value) => (isRecord(value) ? onlyUsable(value, { byAdditionalOptions: list }) : undefined),
    options: listOf(['keyword'], { ...texts('name', 'mode', 'ddlType'), fileExtensions: listOf(['value', 'label']) }),
    additionalOptions: listOf(['id', 'name']),
    scriptGenerationOptions: listOf(['keyword'], {
      ...texts('label'),
      values: list,
      properties: record,
    }),
  });

/** A function for each key that returns the usable part of its value. */
type Shape = Readonly<Record<string, (value: unknown) => unknown>>;

const onlyUsable = (values: Values, shape: Shape): Values =>
  Object.fromEntries(
    Object.entries(values)
      .map(([key, value]) => [key, Object.hasOwn(shape, key) ? shape[key]?.(value) : value])
      .filter(([, value]) => value !== undefined),
  );

const texts = (...keys: readonly string[]): Shape => Object.fromEntries(keys.map((key) => [key, textOf]));

const record = (value: unknown): unknown => (isRecord(value) ? value : undefined);

const list = (value: unknown): unknown => (Array.isArray(value) ? value : undefined);

const listOf =
  (neededTexts: readonly string[], shape: Shape = {}) =>
  (value: unknown): unknown =>
    Array.isArray(value)
      ? value
          .filter((entry) => isRecord(entry) && neededTexts.every((key) => typeof entry[key] === 'string'))
          .map((entry) => onlyUsable(entry, shape))
      : undefined;
