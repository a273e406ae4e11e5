/*
 * Runs the shared upload tests against the server named FTPS.
 */
import { testTransfers } from './transfers.fixture.ts';

testTransfers('FTPS');
