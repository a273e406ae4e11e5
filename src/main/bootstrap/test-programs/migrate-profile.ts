/** Settles a profile as the program does at its start, and tells whether it has taken one over. */
import { join } from 'node:path';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import { migrateProfile } from '../profile.ts';

const appData = process.argv[2] ?? '';
const { app } = createMemoryDesktop({ folders: { appData, userData: join(appData, 'Ferlane') } });
app.setName('Ferlane');
process.stdout.write(String(migrateProfile(app, join(appData, 'ferlane')).migrated));
