import type { ConnectionInfo } from '../../config/connections/connection.ts';
import type {
  Choices,
  ContainerListing,
  DocumentKinds,
  ListedSelection,
  ListingRequest,
} from '../../formats/databases/service.ts';
import type { Steps } from '../connections/session.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';

export interface DatabaseRequest {
  readonly databases: readonly string[];
  /** Where they are something else. */
  readonly title?: string;
}

export const databaseDialog = defineDialog<DatabaseRequest, string>('instanceDatabase');

/** Longer lists can be searched. */
const longestGlance = 12;

interface DatabaseSearch extends Pick<DatabaseRequest, 'databases'> {
  readonly searched: string;
  readonly wanted: string | undefined;
}

/** What a search leaves of the databases, and which of them is chosen: what isn't shown can't be. */
export const narrowDatabases = ({ databases, searched, wanted }: DatabaseSearch) => {
  const shown = databases.filter((name) => name.toLowerCase().includes(searched.trim().toLowerCase()));
  return { shown, chosen: shown.find((name) => name === wanted) ?? shown[0], isLong: databases.length > longestGlance };
};

export type ChosenKinds = NonNullable<Choices['documentKinds']>;

export const documentKindsDialog = defineDialog<{ readonly kinds: readonly DocumentKinds[] }, ChosenKinds>(
  'instanceDocumentKinds',
);

export const suggestKinds = (kinds: readonly DocumentKinds[]): ChosenKinds =>
  Object.fromEntries(
    kinds
      .filter(({ status }) => !status)
      .map(({ bucketName, documentKind, documentList }) => [
        bucketName,
        { documentKindName: documentKind || (documentList?.[0] ?? '') },
      ]),
  );

/** The fields that may tell the documents of a container apart, the likeliest first. */
export const listKinds = ({
  documentKind = '',
  documentList = [],
  otherDocKinds = [],
}: Omit<DocumentKinds, 'bucketName'>): readonly string[] =>
  [...new Set([documentKind, ...documentList, ...otherDocKinds])].filter(Boolean);

export interface EntitiesRequest {
  readonly steps: Steps;
  readonly listing: ListingRequest;
  readonly containers: readonly ContainerListing[];
  /** What the service has against the settings. */
  readonly remark: string | undefined;
  /** A function, so that the state of the window holds no password. */
  readonly getConnection: () => ConnectionInfo;
}

export const entitiesDialog = defineDialog<EntitiesRequest, ListedSelection>('instanceEntities');
