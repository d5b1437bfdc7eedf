/** Another instance of the application that writes its own settings, one after the other: <folder> <name> <count> */
import { openSettings } from '../main/settings/settings.ts';

const [folder, name, count] = process.argv.slice(2);
const settings = openSettings(folder);
for (let index = 0; index < Number(count); index++) await settings.set(`${name}-${index}`, index);
