import { isAddress } from '../../common/address.ts';
import { memoize } from '../../common/memoize.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import { toLink } from '../../modelling/external/links.ts';
import { draftWords } from './keywords.ts';
import type { Writing } from './writing.ts';

/**
 * The link to a definition in the file of another schema. Beside an `$id`, it is no path from the schema's own file:
 * validators resolve it against that `$id`, and find the other schema by its own.
 */
export const getLinkBesideId = (
  link: string | undefined,
  definition: Definition,
  { root, model, schemaType, schemaDraftVersion, seenFromFile, warn }: Writing,
): string | undefined => {
  const own = withoutFragment(root.schemaId);
  // What a person edits beside the model is read again by the links that this has.
  const isForOthers = seenFromFile !== undefined || schemaType === 'standard';
  if (!isForOthers || !own || link === undefined || isAddress(link)) return link;

  const address = withoutFragment(findAddressOfFile(definition, model));
  const seen = address && seeFrom(own, address);
  if (seen) {
    const pointer = link.replace(/^[^#]*/, '');
    // If the model has the other schema, too, that is written in the words of this one.
    const isWritten = listAddresses(model.collections ?? []).has(address);
    const { definitions } = draftWords[schemaDraftVersion];
    return seen + (isWritten ? pointer.replace(/^#\/(?:definitions|\$defs)\//, `#/${definitions}/`) : pointer);
  }
  // Beside a mere file name, paths start from the schema's folder as ever.
  if (/[/:]/.test(own) && !URL.canParse(link)) warn(getText('SCRIPTS___REFERENCES_BESIDE_ID', { id: own }));
  return link;
};

/** In models from before, only the definition that stands for the whole file tells its address. */
const findAddressOfFile = ({ link, quorvelanMeta }: Definition, { externalDefinitions }: Model): unknown =>
  quorvelanMeta?.addressOfFile ??
  externalDefinitions?.properties?.find((each) => each.link === link && /^#?\/?$/.test(each.fieldRelativePath ?? ''))
    ?.schemaId;

const withoutFragment = (address: unknown): string => textOf(address)?.replace(/#.*$/, '') ?? '';

const listAddresses = memoize(
  (entities: readonly Entity[]): ReadonlySet<string> =>
    new Set(entities.map(({ schemaId }) => withoutFragment(schemaId))),
);

/** Nothing for a relative address beside an absolute one: only who publishes both knows whether they have one base. */
const seeFrom = (own: string, address: string): string | undefined => {
  if (URL.canParse(address)) return address;
  if (URL.canParse(own)) return undefined;

  const [currentModelPath = '', path = ''] = [own, address].map((each) => URL.parse(each, 'schema://root/')?.pathname);
  return toLink(path, 'relative', { currentModelPath, defaultModelPath: '' }).link;
};
