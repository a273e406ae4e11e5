/*
 * Runs the shared upload tests against the SFTP server of OpenSSH.
 */
import { testTransfers } from './transfers.fixture.ts';

testTransfers('SFTP of OpenSSH');
