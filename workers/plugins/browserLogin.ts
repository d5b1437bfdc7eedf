import { getDatabaseConfig } from '../../config/connections/reverseEngineering.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type { ServiceContext } from '../../formats/databases/service.ts';
import { isRecord } from '../../model/objects.ts';

/**
 * Signs the person in in the browser, once a session, if the connection requires it. Each call of the plugin then gets
 * the token, and everything that the plugin returned with the address.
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
