/*
 * Pairs the definition of the proxy login with its form, for registration as a dialog.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { proxyLogin } from './proxyLogin.ts';
import { ProxyLogin } from './ProxyLogin.tsx';

export const screens: Screens = { dialogs: [dialogView(proxyLogin, ProxyLogin)] };
