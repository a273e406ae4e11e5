/** Saves one asset again and again, and tells of each save once it is done, until somebody ends it. */
import { writeSync } from 'node:fs';
import { AssetDatabase } from '../asset-database.ts';
import { sampleAsset } from '../library.fixture.ts';

const library = new AssetDatabase(process.argv[2] ?? '');
for (let save = 1; ; save += 1) {
  const keywords = Array.from({ length: 30 }, (_, index) => `${save}-${index}`);
  library.saveAssetState(sampleAsset({ metadata: { title: String(save), keywords } }));
  writeSync(1, `${save}\n`);
}
