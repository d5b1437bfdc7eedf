import { isEqual } from '../../common/records.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { omit } from '../../model/objects.ts';
import type { Statement } from '../../model/sourceDigest.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { canHold, hasKnownType, isSameInJson } from './compareTypes.ts';
import type { Sides } from './keepValues.ts';
import { findPartnersInPlace } from './partnersInPlace.ts';
import type { Place, Scope } from './places.ts';
import { joinPlace, listFieldStatements } from './statements.ts';

/** What a file says where the model uses a definition. */
export interface DefinitionUse {
  readonly reference: TreeItem;
  readonly definition: Definition;
  readonly names: readonly string[];
  /** What is said anew. */
  readonly news: readonly string[];
  /** Whether a value has a type that the definition hasn't. */
  readonly isOtherValue: boolean;
  /** Whether that could have it. What another model or file defines doesn't change. */
  readonly isChangeable: boolean;
  /** Whether the file has a definition there, too. */
  readonly isOfFile: boolean;
}

interface Told {
  /** Of the reference, and of what that shows. */
  readonly place: Place;
  readonly content: Place;
  readonly isFitting: boolean;
  readonly isOfFile?: boolean;
}

export const noteUse = (
  scope: Scope,
  sides: Sides<Field, Field>,
  { place, content, isFitting, isOfFile = false }: Told,
): void => {
  const isValue = !sides.own.properties && !sides.read.properties;
  const isChangeable = content.use !== 'elsewhere';
  if (isFitting ? !isChangeable : !isValue) return;
  scope.joining.uses?.push({
    reference: place.item,
    definition: content.item as Definition,
    names: [getName(scope.own), ...place.names],
    news: isFitting
      ? listNews(scope, sides)
      : listFieldStatements(scope.joining.target, sides.read, { places: new Map() }).map((each) =>
          JSON.stringify(each),
        ),
    isOtherValue: !isFitting,
    isChangeable,
    isOfFile,
  });
};

/** What a file says of a field, and of those below it, that neither the definition has nor the file has said before. */
const listNews = (scope: Scope, sides: Sides<Field, Field>): readonly string[] => {
  const { search, places, joining } = scope;
  const { target } = joining;
  const { length } = places.get(sides.read.id) ?? '';
  const list = ({ own, read }: Sides<Field, Field>): readonly string[] => {
    if (isReference(own) || isReference(read)) return [];
    const place = places.get(read.id) ?? '';
    const describe = (field: Field): readonly Statement[] =>
      listFieldStatements(target, omit(field, ['properties', 'definitions']), { places: new Map([[field.id, place]]) });
    const [held, told] = [describe(own), describe(read)];
    const isSameType = !hasKnownType(read) || isSameInJson(target, own, read) || canHold(target, own, read);
    const isNew = (statement: Statement): boolean =>
      statement.value !== undefined &&
      !(isSameType && statement.place === joinPlace(place, 'type')) &&
      !search.digest.hasSaid(statement) &&
      !held.some((each) => isEqual(each, statement));
    const isTakenBack = (statement: Statement): boolean =>
      !told.some((each) => each.place === statement.place) && search.digest.own.hasSaid(statement);
    const partners = findPartnersInPlace(search, { own, read });
    return [
      ...told.filter(isNew).map((each) => JSON.stringify([each.place.slice(length), each.value])),
      ...held.filter(isTakenBack).map((each) => each.place.slice(length)),
      ...(read.properties ?? []).flatMap((field) => {
        const known = partners.get(field.id);
        return known ? list({ own: known, read: field }) : [];
      }),
    ];
  };
  return list(sides);
};
