/*
 * Resolves decorative symbols that stand for a definition kept elsewhere, and builds the name to
 * show for them. findSymbol looks the id up in the plain model first, and a reference sends it on
 * to withReferredSymbols, which resolves the whole list in one pass. Results are memoized, so a
 * model or symbol must be replaced, not changed in place.
 */
import { memoize, memoizeWith } from '../../common/memoize.ts';
import { getText } from '../../config/texts/getText.ts';
import type { DecorativeSymbolRecord } from '../../model/decorativeSymbol.ts';
import type { Definition } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference } from '../../modelling/navigation.ts';

/** Replaces notes and rectangles that are references by the ones from the polyglot model. */
export const withReferredSymbols = memoize((model: Model): Model => {
  const { decorativeSymbols = [] } = model;
  // Without references the same model object comes back, so results cached by its identity stay
  // valid.
  if (!decorativeSymbols.some(({ type }) => type === 'reference')) return model;

  const resolve = (symbol: DecorativeSymbolRecord): DecorativeSymbolRecord => {
    const definition = symbol.type === 'reference' ? getDefinitionByReference(symbol, model, 'shown') : undefined;
    return definition ? merge(symbol, definition) : symbol;
  };
  return { ...model, decorativeSymbols: decorativeSymbols.map(resolve) };
});

/** Returns a symbol as it is drawn. */
export const findSymbol = (model: Model, id: Id): DecorativeSymbolRecord | undefined => {
  const symbol = indexById(model.decorativeSymbols).get(id);
  return symbol?.type === 'reference' ? indexById(withReferredSymbols(model).decorativeSymbols).get(id) : symbol;
};

/** Returns the name of a symbol, with its origin if it is a reference. */
export const getSymbolTitle = ({ name, refType }: DecorativeSymbolRecord): string =>
  name && refType === 'vodaravo' ? `${name} (${polyglotNote})` : name;

const polyglotNote = getText('MODAL_WINDOW___REFERENCE_TYPE_POLYGLOT').toLowerCase();

/**
 * The order of the keys matters: value stands before the spread, so the symbol's own value wins,
 * while type stands after it to overwrite 'reference'. An empty name falls back to that of the
 * definition.
 */
const merge = memoizeWith(
  (symbol: DecorativeSymbolRecord, { type, name = '', value }: Definition): DecorativeSymbolRecord => ({
    value,
    ...symbol,
    type: type === 'rectangle' ? type : 'annotation',
    name: symbol.name || name,
  }),
);
