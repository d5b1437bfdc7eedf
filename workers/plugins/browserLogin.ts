import { getDatabaseConfig } from '../../config/connections/reverseEngineering.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type { ServiceContext } from '../../formats/databases/service.ts';
import { isRecord } from '../../model/objects.ts';

/**
 * What each call of a plugin gets, beside its connection, after a sign-in in the browser: the token, and whatever the
 * plugin has said along with the address. The person signs in once a session, and only where the connection says so.
 */
export const createBrowserLogin = (
  { connection, target, signIn }: ServiceContext,
  getExternalBrowserUrl: (data: { readonly redirectPort: number }) => Promise<unknown>,
): (() => Promise<object>) => {
  const { externalBrowserPort, externalBrowser: condition = { key: 'authType', value: 'externalbrowser' } } =
    getDatabaseConfig(target);

  const logIn = async (): Promise<object> => {
    if (!checkDependency({ condition, item: connection })) return {};

    const redirectPort = await signIn.listen(externalBrowserPort);
    const answer = await getExternalBrowserUrl({ redirectPort });
    const { url, ...said } = isRecord(answer) ? answer : { url: answer };
    return { ...said, redirectPort, ...(await signIn.open(String(url))) };
  };
  let login: Promise<object> | undefined;
  return () => (login ??= logIn());
};
