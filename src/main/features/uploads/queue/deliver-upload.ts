import { ui } from '../../../../shared/ui.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { type ClaimedUpload, type Delivery, goesByBrowser } from './job-runner.ts';
import type { PortalDelivery } from './portal-delivery.ts';
import type { createServerDelivery } from './server-delivery.ts';
import { UploadFailure } from './upload-failure.ts';
import type { UploadFile } from './upload-file.ts';

interface DeliveryDependencies {
  getDatabase: GetDatabase;
  server: ReturnType<typeof createServerDelivery>;
  /** By agency. */
  portals: Record<string, PortalDelivery>;
  prepareFile(upload: ClaimedUpload): Promise<UploadFile>;
}

/** Signs in, makes what the agency wants in place of the file, and sends it. */
export function createDelivery({ getDatabase, server, portals, prepareFile }: DeliveryDependencies) {
  return async (upload: ClaimedUpload): Promise<Delivery> => {
    const portal = goesByBrowser(upload.job.agency, getDatabase) ? portals[upload.job.agency] : undefined;
    const prepare = async () => {
      if (upload.isStopped()) throw new UploadFailure(ui('Upload paused by user.'), 'paused');
      return prepareFile(upload);
    };
    if (portal) {
      await portal.signIn(upload);
      return portal.send(upload, await prepare());
    }
    const login = await server.signIn(upload);
    return server.send(upload, await prepare(), login);
  };
}
