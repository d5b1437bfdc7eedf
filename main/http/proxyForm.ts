/*
 * Converts between the stored proxy setting with its separately kept login and the flat strings of
 * the form that a window edits. Reading leaves the fields empty that don't belong to the setting's
 * type. Saving rebuilds the setting, and for a manual proxy it stores the login before the setting
 * itself.
 */
import type { ProxyForm, ProxySetting } from '../../common/channels/proxy.ts';
import { writeLog } from '../log/writeLog.ts';
import type { Settings } from '../settings/settings.ts';
import { toProxyAddress } from './findProxy.ts';
import type { ProxyLogins } from './proxyLogins.ts';

interface Stores {
  readonly settings: Pick<Settings, 'get' | 'set'>;
  readonly logins: Pick<ProxyLogins, 'find' | 'save'>;
}

/** The settings without the password, which is never sent to a window. */
export const readProxyForm = ({ settings, logins }: Stores): ProxyForm => {
  const setting = getSetting(settings);
  const manual = setting.type === 'manual' && setting.address ? setting : undefined;
  return {
    type: setting.type,
    address: manual?.address ?? '',
    port: String(manual?.port ?? ''),
    username: (manual && logins.find(toProxyAddress(manual))?.username) ?? '',
    pacFileUrl: setting.type === 'file' ? setting.pacFileUrl : '',
  };
};

export const saveProxyForm = async (form: ProxyForm, { settings, logins }: Stores): Promise<void> => {
  const setting = toSetting(form, getSetting(settings));
  if (setting.type === 'manual') {
    const address = toProxyAddress(setting);
    const { hostname, port } = new URL(address);
    const username = form.username.trim();
    // A missing password means that it wasn't changed, so the saved one is kept. An empty one
    // passes `??` and clears it. Without a username, the password becomes empty too.
    const password = username && (form.password?.trim() ?? logins.find(address)?.password ?? '');
    await logins.save({ hostname, port, username, password });
  }
  await settings.set('proxy', setting);
  writeLog({ kind: 'info', title: 'Proxy settings', data: setting });
};

const getSetting = (settings: Stores['settings']) => (settings.get('proxy') ?? { type: 'system' }) as ProxySetting;

const toSetting = ({ type, address, port, pacFileUrl }: ProxyForm, before: ProxySetting): ProxySetting => {
  if (type === 'file') return { type, pacFileUrl: pacFileUrl.trim() };
  if (type !== 'manual') return { type };
  // Keeps what the form doesn't carry, such as the exceptions, but only from an earlier manual
  // setting. The form's values come last, so they win.
  return { ...(before.type === type && before), type, address: address.trim(), port: port.trim() };
};
