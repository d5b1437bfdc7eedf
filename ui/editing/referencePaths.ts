import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { defineHook } from '../frame/hook.ts';
import type { Thunk } from '../store/store.ts';

/** A property that names the file of a definition: `refPath` of a reference, or a row of the model's polyglot files. */
export interface PathProperty {
  readonly model: Model;
  readonly keyword: string;
  /** The values of the item, or of the row, that has the property. */
  readonly values: Readonly<Record<string, unknown>>;
  /** The path of the selected item. */
  readonly path: IdPath;
}

export interface PathActions {
  /** Chooses another file. When left out, the path is read-only. */
  readonly change?: Thunk<unknown>;
  /** Reads the file again. */
  readonly update?: Thunk<unknown>;
}

/** What the buttons beside such a property do. An entry answers only for those that are its own. */
export const definitionPaths = defineHook<(property: PathProperty) => PathActions | undefined>();
