/*
 * Presents dictionary domains as databases through one client, which is opened when the service is
 * created and shared by all methods. Callers get paths from listDatabases and pass one back to
 * read or apply, which look the domain up again before they load or publish anything. After close,
 * the service can't be used any more.
 */
import { getText } from '../../config/texts/getText.ts';
import { getMappingDomainName } from '../../formats/dataDictionary/operatingModel.ts';
import { readDomain } from '../../formats/dataDictionary/readDomain.ts';
import type { DatabaseService } from '../../formats/databases/service.ts';
import { createServerRequests } from '../databases/serverRequests.ts';
import { openClient } from './client.ts';
import { type Domain, findDomain, listDomains } from './domains.ts';
import { publish } from './publish.ts';
import { readExports } from './readExports.ts';

/** Offers the domains of a data dictionary as databases: a model is published to one, or read from one. */
export const dictionaryService: DatabaseService = async (context) => {
  const { send, close } = await createServerRequests(context);
  const client = await openClient(context, send);
  const { report } = context;

  return {
    listDatabases: async (lastId) => {
      const isOther = ({ id }: Domain): boolean => id !== lastId;
      const domains = withoutMappings(await listDomains(client));
      // False counts as 0, so the domain used last comes first. The sort is stable, so the others
      // stay ordered by path: with b used last, a, b, c become b, a, c.
      return domains.toSorted((left, right) => Number(isOther(left)) - Number(isOther(right))).map(({ path }) => path);
    },
    listEntities: async () => [],
    read: async ({ database }, request) => {
      const { id: domain } = await findDomain(client, database);
      const found = await readExports(client, domain, (step) =>
        report({ message: getText(`DATA_DICTIONARY___READING_${step}`) }),
      );
      if (found.assets.length === 0)
        throw Object.assign(new Error(getText('MODAL_WINDOW___COLLIBRA_WARNING_EMPTY_DOMAIN')), {
          type: 'warning',
          code: 'nothingToRead',
        });
      return readDomain(request, found);
    },
    apply: async (request) => {
      const domain = await findDomain(client, request.database);
      return publish(client, { ...request, domain }, (message, fraction) => report({ message, fraction }));
    },
    close: async () => {
      // The client sends its requests through the connection below, so it has to close first.
      await client.close();
      await close();
    },
  };
};

/** Leaves out the domains with mapping specifications, to which no model is published. */
const withoutMappings = (domains: readonly Domain[]): readonly Domain[] => {
  // The community is part of the key, so a domain is left out only if the one it belongs to is in
  // the same community.
  const toKey = ({ communityId }: Domain, name: string): string => `${communityId} ${name}`;
  const ofMappings = new Set(domains.map((domain) => toKey(domain, getMappingDomainName(domain.name))));
  return domains.filter((domain) => !ofMappings.has(toKey(domain, domain.name)));
};
