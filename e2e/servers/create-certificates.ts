/*
 * Makes the test certificates as soon as the module is run.
 */
import { createCertificates } from './certificates.ts'

createCertificates()
