/*
 * Runs the shared upload tests against the server named FTP.
 */
import { testTransfers } from './transfers.fixture.ts';

testTransfers('FTP');
