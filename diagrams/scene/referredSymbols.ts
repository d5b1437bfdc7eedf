import { memoizeWith } from '../../common/memoize.ts';
import type { DecorativeSymbolRecord } from '../../model/decorativeSymbol.ts';
import type { Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference } from '../../modelling/navigation.ts';

/** A note or a rectangle may be a reference to one of a polyglot model. It is drawn as that one. */
export const withReferredSymbols = (model: Model): Model => {
  const { decorativeSymbols = [] } = model;
  if (!decorativeSymbols.some(({ type }) => type === 'reference')) return model;

  const resolve = (symbol: DecorativeSymbolRecord): DecorativeSymbolRecord => {
    const definition = symbol.type === 'reference' ? getDefinitionByReference(symbol, model) : undefined;
    return definition ? merge(symbol, definition) : symbol;
  };
  return { ...model, decorativeSymbols: decorativeSymbols.map(resolve) };
};

const merge = memoizeWith(
  (symbol: DecorativeSymbolRecord, { type, name = '', value }: Definition): DecorativeSymbolRecord => ({
    value,
    ...symbol,
    type: type === 'rectangle' ? type : 'annotation',
    name: symbol.name || name,
  }),
);
