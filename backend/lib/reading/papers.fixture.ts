/** The beginnings of papers as courts, firms and their clients write them: the kind, the file's name, the words. */
export const PAPERS = `
=== order | Order Granting Motion to Dismiss.pdf
UNITED STATES DISTRICT COURT
SOUTHERN DISTRICT OF NEW YORK

MARA VELT,
Plaintiff,
-against-
OSTRAVA MILLING CO.,
Defendant.

26-CV-1184 (JPO)

ORDER GRANTING MOTION TO DISMISS

J. PAUL OETKEN, District Judge:
Defendant moves to dismiss the complaint under Rule 12(b)(6). For the reasons that follow, the motion to dismiss is granted.
=== order | 2026-03-06 Doc 31.pdf
IN THE COURT OF COMMON PLEAS OF ALLEGHENY COUNTY, PENNSYLVANIA
CIVIL DIVISION

THREE RIVERS GLASS CO.,                    :
          Plaintiff                        :   No. GD-25-004418
     v.                                    :
STEEL CITY WINDOWS, INC.,                  :
          Defendant                        :

ORDER OF COURT

AND NOW, this 6th day of March, 2026, upon consideration of Defendant's Preliminary Objections, it is hereby ORDERED that the objections are overruled.
=== order | Matter of Kowalski.pdf
Matter of Kowalski v Zoning Bd. of Appeals of Town of Islip
2026 NY Slip Op 00877
Decided on February 11, 2026
Appellate Division, Second Department
Published by New York State Law Reporting Bureau pursuant to Judiciary Law § 431.
=== order | Kowalski v Islip.pdf
Kowalski v Town of Islip
2026 NY Slip Op 30877(U)
February 11, 2026
Supreme Court, Suffolk County
Docket Number: Index No. 610442/2025
Judge: Maria Santos
Cases posted with a "30000" identifier, i.e., 2013 NY Slip Op 30001(U), are republished from various New York State and local government sources.
=== correspondence | Letter to the clerk.pdf
Sullivan & Pike LLP
March 4, 2026
Clerk of the Court, Appellate Division, Second Department
Re: Matter of Kowalski v Zoning Bd. of Appeals of Town of Islip
2026 NY Slip Op 00877

Dear Sir or Madam:
We write to ask for a certified copy of this decision.
=== transcript | 3.9.26 relief from stay.pdf
 1                    UNITED STATES BANKRUPTCY COURT
 2                    DISTRICT OF DELAWARE
 3   IN RE:                         .  Chapter 11
 4                                  .  Case No. 25-11904 (KBO)
 5   COBALT FURNITURE, INC.,        .
 6                                  .  Courtroom No. 3
 7                  Debtor.         .  824 Market Street
 8   . . . . . . . . . . . . . . .  .  Monday, March 9, 2026
 9
10        TRANSCRIPT OF HEARING ON MOTION FOR RELIEF FROM STAY
11        BEFORE THE HONORABLE KAREN B. OWENS
=== order | 2026-03-04 scheduling.pdf
IN THE UNITED STATES DISTRICT COURT
FOR THE EASTERN DISTRICT OF TEXAS
MARSHALL DIVISION

CALDER TOOLS LLC,                §
          Plaintiff,             §
v.                               §   CIVIL ACTION NO. 2:26-cv-00031
BRANT SUPPLY, INC.,              §
          Defendant.             §

SCHEDULING ORDER

The following deadlines shall be followed: motions for summary judgment are due by August 3, 2026.
=== order | MIL ruling.pdf
SUPERIOR COURT OF CALIFORNIA, COUNTY OF ALAMEDA
Rene C. Davidson Courthouse
Ruiz vs Harbor Transit
Case No. 24CV066120
ORDER RE: RULING ON SUBMITTED MATTER: MOTION IN LIMINE NO. 3
The Court, having taken the matter under submission on 02/11/2026, now rules as follows: the motion is denied.
=== order | slip.pdf
(Slip Opinion)
OCTOBER TERM, 2019
Syllabus
NOTE: Where it is feasible, a syllabus will be released at the time the opinion is issued.
SUPREME COURT OF THE UNITED STATES
RITZEN GROUP, INC. v. JACKSON MASONRY, LLC
CERTIORARI TO THE UNITED STATES COURT OF APPEALS FOR THE SIXTH CIRCUIT
=== order | 23-55012.pdf
FOR PUBLICATION
UNITED STATES COURT OF APPEALS
FOR THE NINTH CIRCUIT
LENA ORTEGA, Plaintiff-Appellant,
v.
COUNTY OF KERN, Defendant-Appellee.
No. 23-55012
OPINION
Appeal from the United States District Court for the Eastern District of California
=== order | mem dispo.pdf
NOT FOR PUBLICATION
UNITED STATES COURT OF APPEALS
FOR THE NINTH CIRCUIT
D. W. HALE, Petitioner,
v.
ATTORNEY GENERAL, Respondent.
MEMORANDUM*
Submitted March 9, 2026**
Before: TALLMAN, IKUTA, and BRESS, Circuit Judges.
=== order | Judgment.pdf
STATE OF MINNESOTA
COUNTY OF HENNEPIN
DISTRICT COURT
FOURTH JUDICIAL DISTRICT
Case Type: Contract
Nordahl Builders, Inc.,
Plaintiff,
vs.
Timothy Roe,
Defendant.
FINDINGS OF FACT, CONCLUSIONS OF LAW, ORDER FOR JUDGMENT AND JUDGMENT
This matter came on for trial before the undersigned on January 12, 2026.
=== order | Default judgment.pdf
IN THE CIRCUIT COURT OF COOK COUNTY, ILLINOIS
COUNTY DEPARTMENT, LAW DIVISION
PRAIRIE CREDIT UNION, Plaintiff,
v.
SAMUEL DEAN, Defendant.
No. 2025 L 004410
AGREED ORDER
This cause coming to be heard on Plaintiff's Motion to Compel, due notice having been given, IT IS HEREBY ORDERED that the motion is granted.
=== order | protective order.pdf
UNITED STATES DISTRICT COURT
NORTHERN DISTRICT OF CALIFORNIA
HELIX LABS, INC.,
Plaintiff,
v.
ORION BIO, LLC,
Defendant.
Case No. 25-cv-07710-JST
STIPULATED PROTECTIVE ORDER FOR LITIGATION INVOLVING PATENTS
PURSUANT TO STIPULATION, IT IS SO ORDERED.
=== order | OSC.pdf
UNITED STATES BANKRUPTCY COURT
DISTRICT OF DELAWARE
In re:
NORTHFIELD STORES, INC., et al.,
Debtors.
Chapter 11
Case No. 26-10031 (KBO)
(Jointly Administered)
ORDER (I) APPROVING THE SALE OF ASSETS AND (II) GRANTING RELATED RELIEF
Upon the motion of the above-captioned debtors for entry of an order, the Court finds that notice was adequate.
=== order | entry.pdf
IN THE COURT OF COMMON PLEAS
FRANKLIN COUNTY, OHIO
KEYSTONE PAVING, Plaintiff,
v.
CITY OF GAHANNA, Defendant.
Case No. 25 CV 3391
DECISION AND ENTRY GRANTING DEFENDANT'S MOTION FOR SUMMARY JUDGMENT
This matter is before the Court on the motion filed December 1, 2025.
=== motion | MTD.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF MASSACHUSETTS
ANNA KOWAL, Plaintiff,
v.
BAY STATE GAS CO., Defendant.
Civil Action No. 1:26-cv-10044
DEFENDANT'S MOTION TO DISMISS PLAINTIFF'S COMPLAINT
Defendant Bay State Gas Co. moves under Fed. R. Civ. P. 12(b)(6) for an order dismissing the Complaint.
=== motion | Notice of Motion.pdf
Jane R. Alder (SBN 201443)
ALDER & PIKE LLP
100 Main Street, Oakland, CA 94607
Attorneys for Plaintiff LUCIA RUIZ
SUPERIOR COURT OF THE STATE OF CALIFORNIA
COUNTY OF ALAMEDA
LUCIA RUIZ,                          Case No. 24CV066120
          Plaintiff,                 NOTICE OF MOTION AND MOTION TO COMPEL
     vs.                             FURTHER RESPONSES TO SPECIAL
HARBOR TRANSIT, and DOES 1-10,       INTERROGATORIES
          Defendants.                Complaint Filed: May 2, 2024
TO ALL PARTIES AND THEIR ATTORNEYS OF RECORD: PLEASE TAKE NOTICE that on April 2, 2026 plaintiff will move the court for an order.
=== motion | Motion for Judgment.docx
COMMONWEALTH OF KENTUCKY
JEFFERSON CIRCUIT COURT
DIVISION SIX
RIVERBEND FARMS PLAINTIFF
v.
AGRI-CHEM INC. DEFENDANT
PLAINTIFF'S UNOPPOSED MOTION FOR ENTRY OF AGREED ORDER
Comes the Plaintiff, by counsel, and moves the Court to enter the agreed order tendered with this motion.
=== motion | in limine.docx
IN THE DISTRICT COURT OF HARRIS COUNTY, TEXAS
CAUSE NO. 2025-11872
MARTA SOLIS,
Plaintiff,
v.
GULF FREIGHT, LP,
Defendant.
DEFENDANT GULF FREIGHT, LP'S
MOTION IN LIMINE TO EXCLUDE THE
REPORT OF DR. ALAN KATZ
Defendant asks the Court to exclude the expert's report before trial begins.
=== motion | CrossMotion.pdf
SUPREME COURT OF THE STATE OF NEW YORK
COUNTY OF KINGS
ELI STERN,
Plaintiff,
-against-
PARK SLOPE REALTY CORP.,
Defendant.
Index No. 512044/2025
NOTICE OF CROSS-MOTION
PLEASE TAKE NOTICE that upon the annexed affirmation the defendant will cross-move this Court for summary judgment.
=== motion | suppress.pdf
UNITED STATES OF AMERICA,
Plaintiff,
v.
DARRYL POOLE,
Defendant.
UNITED STATES DISTRICT COURT
WESTERN DISTRICT OF WASHINGTON
NO. CR26-014-RSM
MOTION TO SUPPRESS EVIDENCE
Noted for April 17, 2026
Darryl Poole, through counsel, moves this Court to suppress all evidence seized on January 4.
=== pleading | Complaint.pdf
IN THE UNITED STATES DISTRICT COURT
FOR THE DISTRICT OF COLORADO
Civil Action No. 26-cv-00419
PETRA LANG, an individual,
Plaintiff,
v.
SUMMIT LIFTS, INC., a Colorado corporation,
Defendant.
COMPLAINT AND JURY DEMAND
Plaintiff Petra Lang, for her complaint against Summit Lifts, alleges breach of the lease agreement dated May 1, 2024.
=== pleading | scan 12.pdf
SUPERIOR COURT OF THE STATE OF CALIFORNIA
FOR THE COUNTY OF LOS ANGELES
1  DORA MENDEZ,                     )  CASE NO.: 26STCV00871
2             Plaintiff,            )  COMPLAINT FOR DAMAGES:
3       vs.                         )  1. BREACH OF CONTRACT
4  SUNSET AUTO BODY, INC.,          )  2. NEGLIGENCE
5             Defendant.            )  DEMAND FOR JURY TRIAL
6  Plaintiff alleges as follows on information and belief against the defendant named above:
=== pleading | Answer.pdf
STATE OF NORTH CAROLINA
COUNTY OF WAKE
IN THE GENERAL COURT OF JUSTICE
SUPERIOR COURT DIVISION
26 CVS 1121
OAK CITY LUMBER, LLC,
Plaintiff,
v.
BENJAMIN FRYE,
Defendant.
ANSWER, AFFIRMATIVE DEFENSES AND COUNTERCLAIM
NOW COMES the Defendant and answers the allegations of the Complaint as follows.
=== pleading | Petition.pdf
CAUSE NO. D-1-GN-26-000417
TESSA HOLT,
Plaintiff,
v.
LONE STAR ROOFING, INC.,
Defendant.
IN THE DISTRICT COURT
TRAVIS COUNTY, TEXAS
419TH JUDICIAL DISTRICT
PLAINTIFF'S ORIGINAL PETITION AND REQUEST FOR DISCLOSURE
TO THE HONORABLE JUDGE OF SAID COURT: Plaintiff Tessa Holt complains of Lone Star Roofing and shows as follows.
=== pleading | divorce.pdf
IN THE CIRCUIT COURT OF THE STATE OF OREGON
FOR THE COUNTY OF LANE
In the Matter of the Marriage of:
GRACE TILL, Petitioner,
and
MARK TILL, Respondent.
PETITION FOR DISSOLUTION OF MARRIAGE
Petitioner alleges that irreconcilable differences have caused the breakdown of the marriage.
=== pleading | Third party.pdf
SUPERIOR COURT OF NEW JERSEY
LAW DIVISION - ESSEX COUNTY
DOCKET NO. ESX-L-2210-25
CARL WEISS, Plaintiff,
v.
METRO ELEVATOR CO., Defendant/Third-Party Plaintiff,
v.
LIFTPARTS INC., Third-Party Defendant.
THIRD-PARTY COMPLAINT
Metro Elevator Co., by way of third-party complaint against Liftparts Inc., says that it is owed indemnity.
=== discovery | ROGs.docx
UNITED STATES DISTRICT COURT
MIDDLE DISTRICT OF FLORIDA
TAMPA DIVISION
OMAR HADDAD, Plaintiff,
v.
CLEARWATER MARINE, INC., Defendant.
PLAINTIFF'S FIRST SET OF INTERROGATORIES TO DEFENDANT
Plaintiff requests that Defendant answer the following interrogatories under oath within thirty days.
=== discovery | RFP responses.pdf
IN THE CIRCUIT COURT FOR BALTIMORE COUNTY
RUTH ADLER, Plaintiff
v.
CHESAPEAKE HOME CARE, Defendant
Case No. C-03-CV-25-001874
DEFENDANT'S RESPONSES AND OBJECTIONS TO
PLAINTIFF'S FIRST REQUEST FOR PRODUCTION OF DOCUMENTS
Defendant, by its attorneys, responds to the requests that were served on December 8, 2025.
=== discovery | RFA.pdf
SUPERIOR COURT OF WASHINGTON FOR KING COUNTY
IVY CHEN, Plaintiff,
v.
PUGET MOVERS LLC, Defendant.
REQUESTS FOR ADMISSION TO DEFENDANT
Pursuant to CR 36, plaintiff asks that you admit the truth of the following matters within thirty days.
=== discovery | Depo notice Dale.pdf
DISTRICT COURT, CITY AND COUNTY OF DENVER, COLORADO
ANA REYES, Plaintiff,
v.
CURTIS DALE, Defendant.
Case Number: 2026CV30112
NOTICE OF VIDEOTAPED DEPOSITION OF CURTIS DALE
PLEASE TAKE NOTICE that counsel for Plaintiff will take the deposition of Curtis Dale before a court reporter.
=== discovery | subpoena bank.pdf
UNITED STATES DISTRICT COURT
for the
Eastern District of Virginia
Tidewater Partners LLC
Plaintiff
v.
Dominion Yards Inc.
Defendant
SUBPOENA TO PRODUCE DOCUMENTS, INFORMATION, OR OBJECTS OR TO PERMIT INSPECTION OF PREMISES IN A CIVIL ACTION
=== discovery | 26a.docx
UNITED STATES DISTRICT COURT
DISTRICT OF NEVADA
JOAN PRICE, Plaintiff,
vs.
SILVER STATE HOTELS, Defendant.
PLAINTIFF'S INITIAL DISCLOSURES
Pursuant to Rule 26(a)(1), Plaintiff discloses the following persons and documents.
=== filing | Opp to MSJ.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF NEW JERSEY
DELIA FOX, Plaintiff,
v.
GARDEN FOODS, INC., Defendant.
PLAINTIFF'S OPPOSITION TO DEFENDANT'S
MOTION FOR SUMMARY JUDGMENT
Defendant's motion rests on facts that are in dispute, and should be denied for that reason alone.
=== filing | Brief ISO motion.pdf
UNITED STATES DISTRICT COURT
NORTHERN DISTRICT OF ILLINOIS
EASTERN DIVISION
MIDWEST TOOL CO., Plaintiff,
v.
LAKE FABRICATORS, Defendant.
MEMORANDUM OF LAW IN SUPPORT OF
MOTION TO DISMISS
The complaint fails to state a claim, since the contract on which it rests was never signed by anybody.
=== filing | Declaration.pdf
SUPERIOR COURT OF CALIFORNIA
COUNTY OF SAN DIEGO
PEDRO LUNA, Plaintiff,
vs.
COAST BUILDERS, Defendant.
DECLARATION OF PEDRO LUNA IN SUPPORT OF MOTION FOR PRELIMINARY INJUNCTION
I, Pedro Luna, declare that I have personal knowledge of the facts stated in this declaration.
=== filing | Proposed order.docx
UNITED STATES DISTRICT COURT
CENTRAL DISTRICT OF CALIFORNIA
KIRA BLOOM, Plaintiff,
v.
ARROYO MEDIA, Defendant.
[PROPOSED] ORDER GRANTING PLAINTIFF'S MOTION TO COMPEL
Having considered the motion, and good cause appearing, the Court GRANTS the motion. IT IS SO ORDERED.
=== filing | Stip.pdf
SUPERIOR COURT OF ARIZONA
MARICOPA COUNTY
NINA ROSS, Plaintiff,
v.
DESERT POOLS INC., Defendant.
STIPULATION TO EXTEND TIME TO ANSWER COMPLAINT
The parties stipulate that Defendant shall have until March 20, 2026 to answer the Complaint.
=== filing | Cert of service.pdf
SUPREME COURT OF PENNSYLVANIA
COMMONWEALTH OF PENNSYLVANIA, Appellee
v.
GREGORY HAHN, Appellant
CERTIFICATE OF SERVICE
I certify that on this day I served the foregoing Petition for Allowance of Appeal on the persons named below.
=== filing | NOA.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF OREGON
FERN DALY, Plaintiff,
v.
CASCADE POWER, Defendant.
NOTICE OF APPEAL
Notice is given that Plaintiff appeals to the Ninth Circuit from the final judgment entered on January 9, 2026.
=== filing | Appellant brief.pdf
No. 25-1147
IN THE UNITED STATES COURT OF APPEALS
FOR THE FOURTH CIRCUIT
RHEA MANN, Plaintiff-Appellant,
v.
TIDEWATER BANK, Defendant-Appellee.
Appeal from the United States District Court
OPENING BRIEF OF APPELLANT
=== filing | Reply.docx
IN THE CHANCERY COURT FOR DAVIDSON COUNTY, TENNESSEE
MUSIC ROW HOLDINGS, Plaintiff,
v.
STUDIO B LLC, Defendant.
REPLY IN SUPPORT OF MOTION TO ALTER OR AMEND JUDGMENT
The response offers no reason why the judgment should stand as it was entered.
=== filing | affidavit.pdf
STATE OF MICHIGAN
IN THE CIRCUIT COURT FOR THE COUNTY OF WAYNE
LEO BARR, Plaintiff,
v.
MOTOR CITY LOFTS, Defendant.
AFFIDAVIT OF LEO BARR REGARDING THE LEASE AGREEMENT
Leo Barr, being duly sworn, deposes and says that he signed the lease agreement on May 1, 2024.
=== filing | removal.pdf
UNITED STATES DISTRICT COURT
SOUTHERN DISTRICT OF OHIO
ELLA KENT, Plaintiff,
v.
QUEEN CITY FOODS, Defendant.
NOTICE OF REMOVAL OF CIVIL ACTION
Defendant removes this action from the Hamilton County Court of Common Pleas under 28 U.S.C. § 1441.
=== - | Summons.pdf
UNITED STATES DISTRICT COURT
for the
District of Colorado
PETRA LANG
Plaintiff
v.
SUMMIT LIFTS, INC.
Defendant
SUMMONS IN A CIVIL ACTION
A lawsuit has been filed against you. Within 21 days you must serve on the plaintiff an answer to the attached complaint or a motion under Rule 12.
=== - | R&R.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF MINNESOTA
IVAN PETROV, Petitioner,
v.
WARDEN, Respondent.
REPORT AND RECOMMENDATION
This matter is before the undersigned United States Magistrate Judge on the petition for a writ of habeas corpus.
=== deposition | Dale.pdf
IN THE DISTRICT COURT OF DENVER COUNTY
ANA REYES, Plaintiff,
v.
CURTIS DALE, Defendant.
VIDEOTAPED DEPOSITION OF CURTIS DALE
Taken on behalf of the Plaintiff on March 3, 2026, before Joan Marsh, Certified Shorthand Reporter.
=== deposition | Depo transcript.txt
SUPERIOR COURT OF THE STATE OF CALIFORNIA
COUNTY OF ORANGE
OLGA STEIN,
Plaintiff,
vs.
PACIFIC RIDES, INC.,
Defendant.
TRANSCRIPT OF THE DEPOSITION OF MIGUEL SANZ
APPEARANCES OF COUNSEL
=== deposition | excerpt.txt
DEPOSITION OF HANNAH COLE
March 11, 2026
Q. Did you sign the lease agreement?
A. I signed a contract, yes.
=== transcript | Hearing 0312.pdf
UNITED STATES DISTRICT COURT
EASTERN DISTRICT OF MICHIGAN
UNITED STATES OF AMERICA, Plaintiff,
v.
LOUIS GRANT, Defendant.
TRANSCRIPT OF MOTION HEARING
BEFORE THE HONORABLE JUDITH LEVY
=== transcript | argument.pdf
Official - Subject to Final Review
IN THE SUPREME COURT OF THE UNITED STATES
MICHAEL A. KNOWLES,
WARDEN,
Petitioner
v.
ALEXANDRE MIRZAYANCE.
No. 07-1315
Washington, D.C.
The above-entitled matter came on for oral argument before the Supreme Court of the United States at 1:01 p.m.
=== exhibit | Ex A.pdf
EXHIBIT A
RETAIL LEASE AGREEMENT
This Lease Agreement is made by and between Hartwell Foods and Anacostia Holdings.
=== exhibit | Trial ex 12.pdf
PLAINTIFF'S EXHIBIT 12
From: Ana Reyes
=== agreement | Lease.pdf
RETAIL LEASE AGREEMENT
This Lease Agreement is made on May 1, 2024 by and between Anacostia Holdings LLC ("Landlord") and Hartwell Bakery ("Tenant").
=== agreement | NDA.docx
MUTUAL NON-DISCLOSURE AGREEMENT
This Mutual Non-Disclosure Agreement is entered into as of January 5, 2026 by and between Brightwater Inc. and Kestrel GmbH.
=== agreement | SPA.docx
EXECUTION VERSION
STOCK PURCHASE AGREEMENT
by and among
CARDINAL HOLDINGS, INC.
and
THE SELLERS NAMED HEREIN
Dated as of February 2, 2026
=== agreement | Amendment.docx
FIRST AMENDMENT TO LEASE
This First Amendment to Lease is made as of June 1, 2025 between Landlord and Tenant, who agree as follows.
=== agreement | Settlement.pdf
CONFIDENTIAL SETTLEMENT AGREEMENT
AND GENERAL RELEASE
This Settlement Agreement is made by and between Plaintiff Ana Reyes and Defendant Curtis Dale to end the lawsuit over the complaint.
=== agreement | employment.docx
Employment Agreement
This Employment Agreement (the "Agreement") is made between Northgate Clinics and Dr. Sonia Patel, who agree as follows.
=== agreement | doc7.docx
THIS OPERATING AGREEMENT is made and entered into on March 1, 2026, by the members who sign below, in consideration of their mutual promises.
=== agreement | MOU.docx
MEMORANDUM OF UNDERSTANDING
This Memorandum of Understanding sets out what the City and the Union have agreed about overtime in the coming year.
=== contract | Roof.docx
CONSTRUCTION CONTRACT
This Contract is made by and between Anacostia Roofing (Contractor) and Hartwell Bakery (Owner).
=== contract | sale.pdf
CONTRACT FOR SALE OF REAL ESTATE
The parties agree as follows: Seller agrees to sell, and Buyer agrees to buy, the property at 14 Elm Street.
=== correspondence | Letter to landlord.docx
HARTWELL BAKERY
412 Good Hope Road SE, Washington, DC 20020
September 10, 2026
Anacostia Holdings LLC
Re: Retail Lease Agreement dated May 1, 2024
Dear Mr. Osborne:
Under section 14 of the Lease Agreement you must repair the roof, and you have failed to do so since July.
Sincerely,
Ruth Hartwell
=== correspondence | clerk.docx
ALDER & PIKE LLP
Attorneys at Law
March 2, 2026
Clerk of the Court
Superior Court of California, County of Alameda
Re: Ruiz v. Harbor Transit, Case No. 24CV066120
Dear Clerk:
Enclosed please find the Notice of Motion and Motion to Compel, which we ask you to file.
=== correspondence | Demand.pdf
VIA CERTIFIED MAIL
March 9, 2026
Summit Lifts, Inc.
Re: Demand for payment under contract no. 2210
This firm represents Petra Lang. You owe our client $14,200 under the invoice of January 3, 2026.
Very truly yours,
Jane R. Alder
=== correspondence | message.txt
From: Ruth Hartwell
Sent: Monday, July 6, 2026 9:12 AM
To: Jane Alder
Subject: Complaint and motion
Jane, did the judge sign the order yet? I also found the old contract and the invoice.
=== correspondence | engagement.docx
ALDER & PIKE LLP
January 4, 2026
Dear Ms. Reyes,
Thank you for choosing our firm. This engagement letter is the agreement between us about our fees.
=== correspondence | judge.pdf
March 12, 2026
BY ECF
The Honorable Edgardo Ramos
United States District Court
Southern District of New York
Re: Velt v. Ostrava Milling Co., No. 26 Civ. 1184
Dear Judge Ramos:
We represent the plaintiff and write to request a conference about our motion to compel.
=== correspondence | firing.docx
Northgate Clinics
To whom it may concern:
Ms. Dana Wirth worked for us under a contract of employment until May 2025.
Kind regards,
=== memo | Intake.docx
MEMORANDUM
TO: Jane Alder
FROM: Tim Poe
DATE: March 3, 2026
RE: Hartwell lease: motion to dismiss
The landlord's motion to dismiss will probably fail, because the lease agreement requires notice.
=== memo | file note.docx
MEMO TO FILE
Call with opposing counsel on the deposition of Mr. Dale, who may settle before the hearing.
=== memo | privileged.docx
PRIVILEGED AND CONFIDENTIAL
ATTORNEY WORK PRODUCT
LEGAL MEMORANDUM
To: File
From: Associate
Question presented: whether the contract was breached
=== financial | inv 2210.pdf
ANACOSTIA ROOFING
INVOICE
Invoice No. 2210
Bill to: Hartwell Bakery
Repair of roof under contract of May 1
Total due: $4,150.00
=== financial | bank.pdf
First Prairie Bank
ACCOUNT STATEMENT
January 1 - January 31, 2026
Beginning balance $2,310.11
Ending balance $1,004.90
=== financial | Rent ledger 2026.xlsx
Rent ledger
Date,Charge,Paid,Balance
2026-01-01,4200,4200,0
=== financial | BS.xlsx
Balance Sheet
As of December 31, 2025
Total assets,"$1,204,000"
=== financial | FS wife.docx
SUPERIOR COURT OF THE DISTRICT OF COLUMBIA
FINANCIAL STATEMENT
Name: Karen Ellery
Gross monthly income: $5,840.00
Rent: $2,150.00
I declare under penalty of perjury that the foregoing is true and correct.
=== financial | store.jpg
GREEN VALLEY HARDWARE
SALES RECEIPT
Subtotal $41.10
Total $44.39
=== report | Police report 26-031187.pdf
METROPOLITAN POLICE DEPARTMENT
TRAFFIC COLLISION REPORT
Report No. 26-031187
Vehicle 1 turned left in front of vehicle 2 and the driver stated that he had a contract to deliver bread.
=== report | expert.pdf
EXPERT REPORT OF ALAN KATZ, PH.D.
I was retained by counsel for the plaintiff to give my opinion about the cause of the fire.
=== report | inspection.docx
Home Inspection Report
Prepared for Grace Till
The roof is near the end of its life, and the purchase agreement should provide for that.
=== - | witness.docx
WITNESS STATEMENT
I, Tom Bell, saw the accident on March 3. I work under a contract for the city and was on my way home.
=== - | quit.pdf
NOTICE TO QUIT
To: Hartwell Bakery
You are in default under the Lease Agreement dated May 1, 2024, and must leave the premises within thirty days.
=== - | PO.pdf
PURCHASE ORDER
PO No. 7781
Ship to: Brightwater Inc.
Total $12,000.00
=== - | will.pdf
LAST WILL AND TESTAMENT
OF HAROLD LINDQVIST
I, Harold Lindqvist, revoke all earlier wills and leave my interest in the lease agreement to my daughter.
=== - | poa.pdf
DURABLE POWER OF ATTORNEY
I appoint my daughter as my agent, who may sign any contract, lease agreement or motion in my name.
=== - | treatment.pdf
TREATMENT SUMMARY
Patient: Ana Reyes
The patient reports pain since the collision. A report was sent to the insurer.
=== - | estimate.pdf
ANACOSTIA ROOFING
ESTIMATE
This is no invoice. Work begins once a contract has been signed by both of us.
=== - | policy.pdf
COMMERCIAL GENERAL LIABILITY POLICY
This policy is a contract between you and us. Read your policy and the report of each claim carefully.
=== - | lease checklist.docx
Lease Agreement Checklist
Check that the landlord has signed the agreement and that the deposit is named in it.
=== - | application.pdf
RENTAL APPLICATION
The applicant authorises the landlord to obtain a credit report before a lease is offered.
=== - | article.docx
What Every Tenant Should Know
Before you sign a lease agreement, ask for a receipt and read the contract with care.
=== - | deed.pdf
WARRANTY DEED
The grantor, for a good consideration, conveys to the grantee the land described in the contract of sale.
=== - | chronology.docx
Chronology
May 1, 2024: lease agreement signed. July 6, 2026: complaint about the roof. November 16, 2026: notice to quit.
=== - | interview.docx
Interview - office manager
She said that the report was changed after the complaint, and that the contract was never signed by the director.
=== - | minutes.docx
MINUTES OF THE BOARD OF DIRECTORS
The board approved the stock purchase agreement and the annual report without a vote against them.
=== - | notes.txt
call ruth about contract, motion due friday, order lunch
=== - | jobs.docx
ORDER FORM
Please fill in the number of shirts that you want to order and send it back with your receipt.
=== - | Contract questions.txt
Is the tenant bound by the contract when nobody signed it, and does the landlord have to give a receipt?
=== - | articles.pdf
ARTICLES OF INCORPORATION
OF KESTREL LABS, INC.
The corporation may enter into any contract or agreement that the law permits it to enter into.
=== - | statute.pdf
CHAPTER 12. LANDLORD AND TENANT
A lease agreement for more than one year must be in writing, and a complaint must be filed within two years.
=== - | playbook.docx
Playbook of Additional Terms
for Mutual NDAs
These examples show how to add terms to a cover page for the mutual non-disclosure agreement.
MUTUAL NON-DISCLOSURE AGREEMENT
=== - | rule 56.html
Summary Judgment
(a) Motion for Summary Judgment or Partial Summary Judgment.
A party may move for summary judgment, identifying each claim on which it is sought. The court shall grant it if the court finds no dispute.
=== - | slides.pptx
Quarterly update
Sales contracts signed in March
Next steps
=== - | note.pdf
PROMISSORY NOTE
For value received, the undersigned promises to pay $50,000 under the loan agreement of March 3, 2025.
=== - | policy handbook.docx
EMPLOYEE HANDBOOK
This handbook is not a contract of employment. Report every accident to your manager at once.
=== - | change order.pdf
CHANGE ORDER
Project: Hartwell Bakery roof
Change Order No. 3
The contract sum is increased by $4,000.00.
=== - | wo.pdf
WORK ORDER #5512
Technician: M. Diaz
Replace compressor. Customer agrees to pay upon completion.
=== order | TRO.pdf
SUPERIOR COURT OF CALIFORNIA, COUNTY OF MARIN
ALICE KERN, Petitioner,
v.
JOHN KERN, Respondent.
TEMPORARY RESTRAINING ORDER
Respondent must not contact Petitioner until the hearing on April 2, 2026.
=== correspondence | cease.pdf
March 2, 2026
VIA FEDEX
Kestrel GmbH
Re: Cease and Desist - Breach of Non-Disclosure Agreement
Dear Sir or Madam:
We represent Brightwater Inc. in connection with your breach of the agreement.
=== agreement | MSA.docx
MASTER SERVICES AGREEMENT
This Master Services Agreement ("Agreement") is entered into by and between Orion LLC and Helix Inc.
=== agreement | LPA.pdf
AMENDED AND RESTATED
LIMITED PARTNERSHIP AGREEMENT
OF
CARDINAL FUND II, L.P.
This Agreement is entered into by and among the General Partner and the Limited Partners.
=== - | guaranty.pdf
GUARANTY OF LEASE
The undersigned guarantees the tenant's obligations under the lease and agrees to pay on demand.
=== - | assignment.pdf
ASSIGNMENT OF LEASE
Assignor hereby assigns its interest in the lease to Assignee, who hereby agrees to assume it.
=== - | estoppel.pdf
TENANT ESTOPPEL CERTIFICATE
The undersigned tenant certifies that the lease is in full force and that no rent has been paid in advance.
=== - | abstract.docx
LEASE ABSTRACT
Tenant: Hartwell Bakery
Term: 5 years. The tenant agrees to pay for repairs of the roof.
=== agreement | term.docx
LEASE TERMINATION AGREEMENT
This Agreement is made by and between Landlord and Tenant, who wish to end the Lease on June 1.
=== agreement | MSA divorce.pdf
SUPERIOR COURT OF CALIFORNIA
COUNTY OF MARIN
In re the Marriage of
Petitioner: ALICE KERN
and
Respondent: JOHN KERN
MARITAL SETTLEMENT AGREEMENT
The parties agree as follows with regard to their property and support.
=== - | payslip.pdf
EARNINGS STATEMENT
Employee: Dana Wirth
Gross pay $2,400.00
=== - | tax.pdf
Form 1040
U.S. Individual Income Tax Return
2025
Filing status: Single
=== report | rad.pdf
BAY RADIOLOGY
RADIOLOGY REPORT
Patient: Reyes, Ana
Findings: There is a fracture of the left wrist without displacement.
=== report | autopsy.pdf
OFFICE OF THE MEDICAL EXAMINER
REPORT OF AUTOPSY
Name: H. Lindqvist
=== financial | credit memo.pdf
ANACOSTIA ROOFING
CREDIT MEMO
Invoice 2210 credited: $200.00
=== - | MPA.docx
MEMORANDUM OF POINTS AND AUTHORITIES
I. INTRODUCTION
Plaintiff seeks an order compelling further responses to the discovery that was served in May.
=== - | depo summary.docx
DEPOSITION SUMMARY - CURTIS DALE
Page 12: He says that he signed the contract in March and never read the report.
=== - | depo outline.docx
Deposition Outline: Curtis Dale
Q. Where were you on March 3?
=== - | academic.pdf
OFFICIAL ACADEMIC TRANSCRIPT
Student: Tim Poe
Contracts A-  Torts B+
=== - | log.xlsx
Complaint log
Date,Customer,Complaint
2026-01-02,Reyes,Late delivery
=== - | ex list.docx
EXHIBIT LIST
1. Lease Agreement
2. Police report
=== memo | iom.docx
INTEROFFICE MEMORANDUM
To: All staff
From: Human Resources
Subject: Complaint procedure
=== filing | arb.pdf
AMERICAN ARBITRATION ASSOCIATION
HELIX LABS, INC., Claimant,
v.
ORION BIO, LLC, Respondent.
DEMAND FOR ARBITRATION
Claimant demands arbitration under section 12 of the license agreement between the parties.
=== - | eeoc.pdf
CHARGE OF DISCRIMINATION
U.S. Equal Employment Opportunity Commission
I believe that I was dismissed because of my complaint about the report.
=== filing | joint status.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF UTAH
SARA QUINN, Plaintiff,
v.
WASATCH SKI CO., Defendant.
JOINT STATUS REPORT
The parties report that discovery is complete and that they are ready for trial.
=== - | minute.pdf
UNITED STATES DISTRICT COURT
CENTRAL DISTRICT OF CALIFORNIA
CIVIL MINUTES - GENERAL
Case No. CV 25-01121 PA
Title: Kira Bloom v. Arroyo Media
Present: The Honorable PERCY ANDERSON, UNITED STATES DISTRICT JUDGE
Proceedings: IN CHAMBERS - ORDER
The Court has reviewed the motion and denies it.
=== pleading | union.pdf
UNITED STATES DISTRICT COURT
NORTHERN DISTRICT OF OHIO
FRATERNAL ORDER OF POLICE, LODGE 7,
Plaintiff,
v.
CITY OF PARMA,
Defendant.
FIRST AMENDED COMPLAINT FOR DECLARATORY JUDGMENT
Plaintiff alleges that the City broke the collective bargaining agreement.
=== filing | motion industries.pdf
UNITED STATES DISTRICT COURT
NORTHERN DISTRICT OF ALABAMA
ACME RUBBER, INC.,
Plaintiff,
v.
MOTION INDUSTRIES, INC.,
Defendant.
CORPORATE DISCLOSURE STATEMENT
Motion Industries, Inc. states that its parent is Genuine Parts Company.
=== pleading | indict.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF MARYLAND
UNITED STATES OF AMERICA
v.
LOUIS GRANT,
Defendant
INDICTMENT
The Grand Jury for the District of Maryland charges that on March 3 the defendant committed bank fraud.
=== filing | claim.pdf
UNITED STATES BANKRUPTCY COURT
In re: NORTHFIELD STORES, INC., Debtor.
Official Form 410
PROOF OF CLAIM
Read the instructions before filling out this form.
=== pleading | probate.pdf
IN THE PROBATE COURT OF FULTON COUNTY
STATE OF GEORGIA
IN RE: ESTATE OF HAROLD LINDQVIST, DECEASED
PETITION TO PROBATE WILL IN SOLEMN FORM
The petition of Greta Lindqvist shows that the decedent died on February 2, 2026.
=== - | letters.pdf
IN THE PROBATE COURT OF FULTON COUNTY
STATE OF GEORGIA
ESTATE OF HAROLD LINDQVIST, DECEASED
LETTERS TESTAMENTARY
By order of the court, Greta Lindqvist is appointed executor of the will.
=== filing | writ cert.pdf
No. 25-811
In the Supreme Court of the United States
RHEA MANN, PETITIONER
v.
TIDEWATER BANK
ON PETITION FOR A WRIT OF CERTIORARI TO THE UNITED STATES COURT OF APPEALS FOR THE FOURTH CIRCUIT
PETITION FOR A WRIT OF CERTIORARI
=== filing | amicus.pdf
No. 25-811
In the Supreme Court of the United States
RHEA MANN, PETITIONER
v.
TIDEWATER BANK, RESPONDENT
BRIEF OF THE CHAMBER OF COMMERCE AS AMICUS CURIAE IN SUPPORT OF RESPONDENT
=== financial | med bill.pdf
DENVER HEALTH
BILLING STATEMENT
Account 4411
Amount due $812.00
=== correspondence | offer.docx
Northgate Clinics
April 1, 2026
Dear Dr. Patel:
We are pleased to offer you the position of Medical Director under the employment agreement enclosed.
=== - | termsheet.docx
TERM SHEET
Non-binding summary of terms for the purchase of shares
Purchase price: $2,000,000
=== - | bylaws.pdf
BYLAWS OF KESTREL LABS, INC.
The directors may enter into any agreement on behalf of the corporation as they see fit.
=== agreement | hoa.pdf
RESIDENTIAL LEASE
The parties to this lease are Grace Till, landlord, and Mark Poe, tenant, who agree as follows.
=== - | press.docx
PRESS RELEASE
Kestrel Labs signs supply contract with Brightwater and publishes its annual report for investors.
=== correspondence | letter agreement re.docx
Kestrel Labs
May 2, 2026
Re: Consulting Agreement
Dear Alan:
This letter sets out the terms on which you will consult for us.
=== - | invoice dispute notes.docx
Invoice dispute notes
Client says invoice 2210 is too high; total should be $3,900 and the contract caps it at that.
=== report | cps.pdf
COUNTY OF LANE
INCIDENT REPORT
Date of incident: 03/03/2026
Reporting officer: Bell
=== filing | statement facts.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
STATEMENT OF UNDISPUTED MATERIAL FACTS IN SUPPORT OF MOTION FOR SUMMARY JUDGMENT
Plaintiff was hired on May 4, 2020 as a conductor and worked until June 2025.
=== discovery | obj.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
OBJECTIONS AND ANSWERS TO DEFENDANT'S SECOND INTERROGATORIES
Plaintiff objects to each interrogatory to the extent that it asks for privileged information.
=== motion | mtc rog.pdf
CIRCUIT COURT OF THE FIRST CIRCUIT
STATE OF HAWAII
KAI LEE, Plaintiff,
vs.
OAHU TOURS, Defendant.
PLAINTIFF KAI LEE'S MOTION TO COMPEL ANSWERS TO INTERROGATORIES AND REQUESTS FOR PRODUCTION
Plaintiff moves under Rule 37 for an order compelling answers that are now sixty days late.
=== discovery | deposition rider.pdf
SUPREME COURT OF THE STATE OF NEW YORK
COUNTY OF NEW YORK
ELI STERN, Plaintiff,
-against-
PARK SLOPE REALTY CORP., Defendant.
DEMAND FOR A BILL OF PARTICULARS
PLEASE TAKE NOTICE that the defendant demands that the plaintiff serve a bill of particulars within thirty days.
=== transcript | trial day 2.txt
IN THE CIRCUIT COURT OF THE ELEVENTH JUDICIAL CIRCUIT
MIAMI-DADE COUNTY, FLORIDA
MARTA SOLIS, Plaintiff,
vs.
GULF FREIGHT, Defendant.
TRIAL TRANSCRIPT - VOLUME II
The above-entitled cause came on for trial before the Honorable Ana Diaz.
=== - | award.pdf
AMERICAN ARBITRATION ASSOCIATION
HELIX LABS, INC., Claimant,
v.
ORION BIO, LLC, Respondent.
FINAL AWARD
I, the undersigned arbitrator, having heard the proofs of the parties, award as follows.
=== motion | app.pdf
COMMONWEALTH OF MASSACHUSETTS
SUFFOLK, ss. SUPERIOR COURT
ANNA KOWAL, Plaintiff,
v.
BAY STATE GAS CO., Defendant.
PLAINTIFF'S EMERGENCY MOTION FOR INJUNCTIVE RELIEF
Plaintiff moves that the court enjoin the defendant from shutting off gas to her building.
=== order | ecf45.pdf
Case 1:26-cv-01184-JPO Document 45 Filed 03/04/26 Page 1 of 12
UNITED STATES DISTRICT COURT
SOUTHERN DISTRICT OF NEW YORK
-----------------------------------------------------------------X
MARA VELT,
Plaintiff,
-v-
OSTRAVA MILLING CO.,
Defendant.
-----------------------------------------------------------------X
26-CV-1184 (JPO)
OPINION AND ORDER
J. PAUL OETKEN, District Judge:
Plaintiff Mara Velt brings this action for breach of contract.
=== motion | ecf12.pdf
Case 3:25-cv-07710-JST Document 12 Filed 01/04/26 Page 1 of 25
1
2
3
4
Jane R. Alder (SBN 201443)
jalder@alderpike.com
ALDER & PIKE LLP
Attorneys for Defendant
ORION BIO, LLC
UNITED STATES DISTRICT COURT
NORTHERN DISTRICT OF CALIFORNIA
HELIX LABS, INC.,
Plaintiff,
v.
ORION BIO, LLC,
Defendant.
Case No. 3:25-cv-07710-JST
DEFENDANT ORION BIO, LLC'S NOTICE OF
MOTION AND MOTION TO DISMISS;
MEMORANDUM OF POINTS AND AUTHORITIES
Date: February 12, 2026
Time: 2:00 p.m.
Judge: Hon. Jon S. Tigar
=== pleading | fl100.pdf
FL-100
ATTORNEY OR PARTY WITHOUT ATTORNEY
SUPERIOR COURT OF CALIFORNIA, COUNTY OF MARIN
PETITIONER: Alice Kern
RESPONDENT: John Kern
PETITION FOR
Dissolution (Divorce) of: Marriage
1. LEGAL RELATIONSHIP (check all that apply):
=== filing | cm010.pdf
CM-010
SUPERIOR COURT OF CALIFORNIA, COUNTY OF ALAMEDA
CASE NAME: Ruiz v. Harbor Transit
CIVIL CASE COVER SHEET
Items 1-6 below must be completed (see instructions on page 2).
=== correspondence | gmail.pdf
Gmail - Re: contract for the roof
Ruth Hartwell <ruth@hartwell.example>
From: Anacostia Roofing <info@roof.example>
Date: Mon, Jul 6, 2026 at 9:12 AM
To: Ruth Hartwell <ruth@hartwell.example>
Subject: Re: contract for the roof
We can start on Monday if you sign the contract.
=== - | texts.txt
[07/06/2026, 9:12 AM] Ruth: the roof leaks again
[07/06/2026, 9:14 AM] Osborne: send me a written complaint
[07/06/2026, 9:15 AM] Ruth: the lease says you must fix it
=== - | 10k.pdf
UNITED STATES
SECURITIES AND EXCHANGE COMMISSION
Washington, D.C. 20549
FORM 10-K
ANNUAL REPORT PURSUANT TO SECTION 13 OR 15(d) OF THE SECURITIES EXCHANGE ACT OF 1934
For the fiscal year ended December 31, 2025
=== - | patent.pdf
United States Patent
Patent No.: US 11,223,344 B2
APPARATUS FOR MIXING DOUGH
Inventor: Greta Lindqvist
=== - | medrec.pdf
DENVER HEALTH MEDICAL CENTER
PROGRESS NOTE
Patient reports pain in the left wrist and says that she filed a complaint against the driver.
=== agreement | dpa.pdf
Data Processing Addendum
This Data Processing Addendum forms part of the Master Services Agreement by and between Orion and Helix.
=== agreement | sow.pdf
CONSULTING SERVICES AGREEMENT
THIS CONSULTING SERVICES AGREEMENT (this “Agreement”) is made as of March 1, 2026
BETWEEN:
KESTREL LABS, INC.
AND:
ALAN KATZ
=== agreement | license.docx
Software License Agreement
PLEASE READ CAREFULLY. This Software License Agreement is between you and Kestrel Labs, and you agree to its terms by installing the software.
=== - | tos.html
Terms of Service
Last updated March 1, 2026
By using our website you agree to these terms, which are a contract between you and us.
=== correspondence | noDear.docx
Jane R. Alder
Alder & Pike LLP
April 3, 2026
By email
Mr. Curtis Dale
Re: Deposition on April 20
Curt, as discussed the deposition has been moved to April 27.
Best regards,
Jane
=== - | writ.pdf
COURT OF APPEALS
SECOND APPELLATE DISTRICT
DIVISION SIX
THE PEOPLE,
Plaintiff and Respondent,
v.
TOMAS VEGA,
Defendant and Appellant.
2d Crim. No. B331122
Filed 3/4/26 P. v. Vega CA2/6
Tomas Vega appeals from the judgment entered after the trial court denied his motion to suppress evidence. We affirm.
NOT TO BE PUBLISHED
=== order | state order short.docx
STATE OF VERMONT
SUPERIOR COURT CIVIL DIVISION
Windsor Unit Docket No. 26-CV-00123
Green Mountain Inn v. Dale Frost
ENTRY REGARDING MOTION
Title: Motion to Compel
The motion is GRANTED. So ordered.
=== filing | jury instr.docx
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
PLAINTIFF'S PROPOSED JURY INSTRUCTIONS
Plaintiff asks the Court to give the jury the instructions that follow.
=== filing | POS.pdf
SUPERIOR COURT OF CALIFORNIA, COUNTY OF ALAMEDA
PLAINTIFF/PETITIONER: Lucia Ruiz
DEFENDANT/RESPONDENT: Harbor Transit
PROOF OF SERVICE OF SUMMONS
At the time of service I was at least 18 years of age and not a party to this action.
=== pleading | cross.pdf
SUPERIOR COURT OF CALIFORNIA
COUNTY OF ALAMEDA
HARBOR TRANSIT,
Cross-Complainant,
v.
BUSWORKS INC.,
Cross-Defendant.
CROSS-COMPLAINT FOR EQUITABLE INDEMNITY
Harbor Transit alleges that the bus was repaired by Busworks.
=== pleading | ans adversary.pdf
UNITED STATES BANKRUPTCY COURT
SOUTHERN DISTRICT OF TEXAS
IN RE: GULF FREIGHT, LP, Debtor.
MARTA SOLIS, Plaintiff,
v.
GULF FREIGHT, LP, Defendant.
Adversary No. 26-3001
ORIGINAL ANSWER OF GULF FREIGHT, LP
Gulf Freight denies each allegation that it does not admit here.
=== financial | hours.pdf
ALDER & PIKE LLP
INVOICE FOR LEGAL SERVICES
Client: Ana Reyes
03/03/2026 Draft motion to compel 2.4 hours $840.00
Total due $840.00
=== financial | stmt.csv
Bank statement
Date,Description,Amount
2026-01-02,Contract payment,-400.00
=== report | title.pdf
PRELIMINARY TITLE REPORT
Order No. 1122-33
The land is described as lot 7 of block 4, subject to the deed of trust recorded in 2019.
=== report | survey.pdf
APPRAISAL REPORT
of
1418 Lamont Street
Prepared for Anacostia Holdings
=== - | cv.docx
ALAN KATZ
Curriculum Vitae
Education
Expert reports written in forty cases; depositions given in twelve.
=== - | agenda.docx
AGENDA
Partners' meeting
1. Report of the managing partner
2. New lease agreement
=== - | rfp.pdf
REQUEST FOR PROPOSALS
The City invites proposals for the supply of flour under a contract of three years.
=== - | ins.pdf
CERTIFICATE OF INSURANCE
This certificate is issued as a matter of information only and is no contract with the holder.
=== - | release.pdf
GENERAL RELEASE
For good and valuable consideration, Ana Reyes releases Curtis Dale from all claims arising from the collision.
=== - | email policy.docx
Complaint Procedure
Anybody who has a complaint about a colleague writes to the director, who gives a report within ten days.
=== - | law.html
SUBCHAPTER II. MOTIONS
Rule 12. Defenses and Objections
A motion asserting any of these defenses must be made before pleading if a responsive pleading is allowed.
=== - | form motion guide.pdf
HOW TO FILE A MOTION
A guide for people without a lawyer
If you are the plaintiff or the defendant you can ask the court for an order by filing a motion.
=== - | sample lease article.pdf
Understanding Your Lease Agreement
A lease agreement is a contract between a tenant and a landlord, and both parties agree to follow it.
=== - | notes meeting.docx
Meeting notes 3/3
Contract - Ruth to send
Motion - due Friday
=== - | calendar.docx
CASE CALENDAR
Motion to dismiss due March 3
Answer due March 24
=== - | index.docx
INDEX OF DOCUMENTS
1. Complaint
2. Answer
3. Order granting motion to dismiss
=== - | pleadings binder.docx
TABLE OF CONTENTS
Complaint ........ 1
Motion to Dismiss ........ 14
Order ........ 33
=== memo | research.docx
Alder & Pike LLP
MEMORANDUM
Privileged & Confidential
To: Jane Alder
From: Tim Poe
Re: Enforceability of the non-compete agreement
=== memo | bench.docx
BENCH MEMO
Velt v. Ostrava Milling Co., No. 26-1184
The motion to dismiss should be granted in part.
=== - | investors.pdf
CONFIDENTIAL INFORMATION MEMORANDUM
Kestrel Labs
This memorandum describes the company for possible buyers of its shares.
=== deposition | rough.txt
1
2
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT,
Plaintiff,
vs.
PLAINS RAIL,
Defendant.
DEPOSITION OF ROY BANKS
Taken on March 3, 2026
=== deposition | minuscript.pdf
Page 1
VIDEO-RECORDED DEPOSITION OF SONIA PATEL, M.D.
Thursday, March 5, 2026
Q. Please state your name.
A. Sonia Patel.
=== - | def ex.pdf
DEFENDANT'S EXHIBIT
D-14
=== - | witness list.pdf
WITNESS LIST
1. Ana Reyes
2. Roy Banks, who was deposed on March 3
=== discovery | subp.pdf
SUPERIOR COURT OF CALIFORNIA, COUNTY OF ALAMEDA
PLAINTIFF/PETITIONER: Lucia Ruiz
DEFENDANT/RESPONDENT: Harbor Transit
DEPOSITION SUBPOENA FOR PRODUCTION OF BUSINESS RECORDS
THE PEOPLE OF THE STATE OF CALIFORNIA, TO: Custodian of Records
=== discovery | privlog.xlsx
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
DEFENDANT'S PRIVILEGE LOG
Date,Author,Recipient,Basis
=== filing | joint26f.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
REPORT OF PARTIES' PLANNING MEETING
The parties met on March 3 under Rule 26(f) and agreed on the plan that follows.
=== order | cmo.pdf
SUPREME COURT OF THE STATE OF NEW YORK
NEW YORK COUNTY
PRESENT: HON. LYNN KOTLER, Justice
ELI STERN, Plaintiff,
- v -
PARK SLOPE REALTY CORP., Defendant.
INDEX NO. 512044/2025
MOTION DATE 03/02/2026
MOTION SEQ. NO. 001
DECISION + ORDER ON MOTION
The following e-filed documents were read on this motion to dismiss.
=== order | so ordered stip.pdf
SUPREME COURT OF THE STATE OF NEW YORK
COUNTY OF KINGS
ELI STERN, Plaintiff,
-against-
PARK SLOPE REALTY CORP., Defendant.
PRELIMINARY CONFERENCE ORDER
It is hereby ORDERED that disclosure shall proceed as follows.
=== filing | aff in opp.pdf
SUPREME COURT OF THE STATE OF NEW YORK
COUNTY OF KINGS
ELI STERN, Plaintiff,
-against-
PARK SLOPE REALTY CORP., Defendant.
AFFIRMATION IN OPPOSITION TO MOTION
Jane Alder, an attorney, affirms the following under penalty of perjury.
=== order | a.txt
UNITED STATES DISTRICT COURT
ORDER GRANTING DEFENDANT'S MOTION TO DISMISS
The motion is GRANTED and the complaint is dismissed with leave to amend.
=== order | Order Granting Motion to Dismiss.pdf
Velt v. Ostrava Milling Co., No. 26-cv-1184
ORDER GRANTING MOTION TO DISMISS
Before the Court is Defendant's motion to dismiss. For the reasons below the motion is granted.
=== order | b.txt
SCHEDULING ORDER
IT IS ORDERED that discovery shall close on June 1, 2026 and that dispositive motions are due July 1, 2026.
=== order | c.pdf
IN THE CIRCUIT COURT OF MADISON COUNTY
FINAL JUDGMENT
This cause came before the Court for trial. Judgment is entered for the Plaintiff in the amount of $14,200.
=== motion | d.pdf
IN THE DISTRICT COURT OF JOHNSON COUNTY, KANSAS
MOTION FOR SUMMARY JUDGMENT
Plaintiff moves for summary judgment on all claims in the petition.
=== pleading | e.pdf
SUPERIOR COURT OF CALIFORNIA
Smith v. Jones
COMPLAINT
Plaintiff John Smith alleges that on May 1 defendant broke the lease agreement.
=== agreement | f.txt
LEASE AGREEMENT
1. Parties. This lease is between Anacostia Holdings and Hartwell Bakery.
=== agreement | g.txt
SETTLEMENT AGREEMENT AND MUTUAL RELEASE
The Parties agree to end the action pending in the Superior Court on the terms below.
=== agreement | h.txt
Non-Disclosure Agreement
Between Brightwater Inc. and Kestrel GmbH
1. Confidential Information means all information that a party marks as confidential.
=== contract | i.txt
SUPPLY CONTRACT
Buyer: Hartwell Bakery. Seller: Mill Co.
1. Seller shall deliver ten tons of flour each month at a price of 100 dollars per ton.
=== correspondence | j.txt
Dear Mr. Osborne,
I am writing about the lease agreement for 1418 Lamont Street. The roof leaks.
Yours sincerely,
Ruth Hartwell
=== correspondence | k.txt
October 3, 2026

Anacostia Holdings LLC
14 Elm Street
Washington, DC

RE: LEASE AGREEMENT / NOTICE OF DEFAULT

Dear Landlord:

The lease agreement requires that you repair the roof within thirty days of notice.
=== - | witness statement.txt
STATEMENT OF TOM BELL
My name is Tom Bell. I work under a contract with the city. On March 3 I saw the collision.
=== - | l.txt
WITNESS STATEMENT OF MARIA OLSEN
1. I am employed by Mill Co. under a contract of employment dated May 1, 2020.
2. I make this statement in support of the claim.
=== filing | m.pdf
IN THE HIGH COURT OF JUSTICE
KING'S BENCH DIVISION
BETWEEN:
MILL CO. LIMITED
Claimant
and
HARTWELL LIMITED
Defendant
WITNESS STATEMENT OF MARIA OLSEN
I make this statement in support of the claimant's application for summary judgment.
=== discovery | n.txt
INTERROGATORIES
Defendant requests that Plaintiff answer the following under oath.
1. State your full name.
=== deposition | o.txt
DEPOSITION TRANSCRIPT
Witness: Curtis Dale
Q. Where were you?
A. At home.
=== financial | p.txt
INVOICE #2210
Hartwell Bakery
Amount due: $400.00
=== financial | q.txt
RECEIPT
Received from Ruth Hartwell $4,200.00 for rent of July 2026
=== financial | r.xlsx
Profit and Loss
Income,120000
Expenses,-90000
=== report | s.txt
POLICE REPORT
Case number 26-031187
Officer Bell responded to a collision at 14th Street.
=== report | t.txt
EXPERT WITNESS REPORT
Prepared by Dr. Alan Katz for the plaintiff
The lease was drafted without regard to the age of the roof.
=== memo | u.txt
TO: Jane Alder
FROM: Tim Poe
RE: Motion to dismiss
MEMORANDUM
The motion should be opposed.
=== memo | v.txt
Memo
To: File
From: JA
Client called about the contract.
=== transcript | w.txt
TRANSCRIPT OF PROCEEDINGS
Before the Hon. Lynn Kotler
THE COURT: Good morning. We are here on the motion to dismiss.
=== exhibit | x.txt
Exhibit B
Photographs of the roof
=== - | y.txt
NOTICE OF DEFAULT
You are in default under the lease agreement dated June 1, 2022.
=== - | z.txt
DECLARATION OF TRUST
I declare that I hold the property in trust under the agreement of May 1.
=== - | aa.txt
AFFIDAVIT OF LOST NOTE
The undersigned, being duly sworn, says that the promissory note was lost and that no contract transferred it.
=== - | bb.txt
OFFER TO PURCHASE REAL ESTATE
Buyer offers to buy the property at 14 Elm Street. This offer becomes a contract when accepted.
=== - | cc.txt
JOB DESCRIPTION
Contract manager. Drafts agreements, reports to the director.
=== - | dd.txt
COMPLAINT FORM
Name: Ruth Hartwell
What is your complaint about? The roof.
=== - | ee.txt
CUSTOMER COMPLAINT
The bread was stale. I want my money back.
=== - | ff.txt
Out of office order
Please order more paper and flour for the office by Friday.
=== - | gg.txt
LEASE APPLICATION AND CREDIT REPORT AUTHORIZATION
I authorise the landlord to obtain a report about me.
=== - | hh.txt
SUMMARY OF DEPOSITION
Mr. Dale testified that he was at home.
=== - | ii.txt
DRAFT OUTLINE OF MOTION TO DISMISS
Argue that plaintiff signed the release and that the defendant never saw the contract.
=== - | jj.txt
INVOICE DISPUTE
We dispute the amount of $400.00 on invoice 2210.
=== - | kk.txt
NOTICE OF RENT INCREASE
Starting March 1 the rent under your lease is $4,900.
=== - | lien.pdf
CLAIM OF LIEN
Claimant Anacostia Roofing claims a lien for $4,150.00 for labor under a contract with the owner.
=== discovery | exp disc.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
DEFENDANT'S EXPERT WITNESS DISCLOSURES
Defendant discloses the following experts under Rule 26(a)(2).
=== motion | joint motion.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
JOINT MOTION TO AMEND THE SCHEDULING ORDER AND INCORPORATED MEMORANDUM
The parties jointly move the Court to extend the deadlines by sixty days.
=== order | standing.pdf
UNITED STATES DISTRICT COURT
NORTHERN DISTRICT OF CALIFORNIA
STANDING ORDER FOR ALL JUDGES
All judges of the Court require the parties to file a joint statement, and it is so ordered.
=== filing | resp mtc.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
RESPONSE IN OPPOSITION TO MOTION TO COMPEL RESPONSES TO REQUESTS FOR PRODUCTION
Plaintiff has produced every paper that she has, and the motion should be denied.
=== filing | obj mag.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
PLAINTIFF'S OBJECTIONS TO THE MAGISTRATE JUDGE'S ORDER
Plaintiff objects to the order of March 3, which is clearly wrong.
=== filing | resp facts.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
PLAINTIFF'S RESPONSE TO DEFENDANT'S STATEMENT OF FACTS AND REQUEST FOR JUDICIAL NOTICE
Admitted in part and denied in part, as set out in the paragraphs below.
=== order | consent decree.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF NEW MEXICO
UNITED STATES OF AMERICA, Plaintiff,
v.
RIO MINING CO., Defendant.
CONSENT DECREE
The parties have agreed, and the Court by entering this decree finds, that it is fair.
=== agreement | psa.pdf
PURCHASE AND SALE AGREEMENT
THIS PURCHASE AND SALE AGREEMENT is made as of March 1, 2026 by and between Grace Till and Mark Poe.
=== agreement | prenup.docx
PRENUPTIAL AGREEMENT
Alice Ford and John Kern intend to marry, and the parties agree as follows.
=== agreement | retainer.docx
ALDER & PIKE LLP
ATTORNEY-CLIENT FEE AGREEMENT
This agreement is made between Alder & Pike LLP and Ana Reyes.
=== contract | emp contract.docx
EMPLOYMENT CONTRACT
Between Northgate Clinics (Employer) and Dana Wirth (Employee)
1. The Employee shall begin work on May 1, 2026.
=== transcript | call.txt
TRANSCRIPT OF RECORDED CALL
July 6, 2026
Caller: My roof is leaking.
=== - | report card.pdf
REPORT CARD
Student: Tim Poe
Grade 5
=== - | lis pendens.pdf
NOTICE OF LIS PENDENS
Notice is given that an action for foreclosure has been commenced by the plaintiff against the defendant.
=== filing | lp2.pdf
SUPREME COURT OF THE STATE OF NEW YORK
COUNTY OF KINGS
FIRST PRAIRIE BANK, Plaintiff,
-against-
ELI STERN, Defendant.
NOTICE OF PENDENCY
NOTICE IS HEREBY GIVEN that an action has been commenced to foreclose a mortgage.
=== correspondence | letter with caption.pdf
ALDER & PIKE LLP
March 3, 2026
Paul Pike, Esq.
Re: Hunt v. Plains Rail, District of Kansas, Case No. 26-2001
Defendant's Responses to Interrogatories
Dear Mr. Pike:
We have received defendant's responses to interrogatories, which are deficient.
=== correspondence | insurer.pdf
PRAIRIE MUTUAL INSURANCE
Claims Department
March 3, 2026
Claim No. 88-1122
Insured: Curtis Dale
Dear Ms. Alder:
We have received your demand and a copy of the police report.
=== correspondence | fwd.eml
From: Paul Pike <paul@pike.example>
To: Jane Alder <jane@alder.example>
Date: Tue, 3 Mar 2026 09:00:00 -0600
Subject: FW: ORDER GRANTING MOTION TO COMPEL
Attachments: order.pdf
See attached. We lost the motion.
=== pleading | counterclaim.pdf
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
PAM HUNT, Plaintiff,
v.
PLAINS RAIL, Defendant.
DEFENDANT'S AMENDED COUNTERCLAIMS
Plains Rail alleges that Ms. Hunt took trade secrets when she left.
=== pleading | eviction.pdf
SUPERIOR COURT OF THE DISTRICT OF COLUMBIA
LANDLORD AND TENANT BRANCH
ANACOSTIA HOLDINGS LLC, Plaintiff
v.
HARTWELL BAKEHOUSE LLC, Defendant
VERIFIED COMPLAINT FOR POSSESSION OF REAL PROPERTY
Plaintiff says that it is entitled to the property at 1418 Lamont Street under the lease agreement.
=== order | eviction order.pdf
SUPERIOR COURT OF THE DISTRICT OF COLUMBIA
CIVIL DIVISION
ANACOSTIA HOLDINGS LLC
v.
HARTWELL BAKEHOUSE LLC
2026 LTB 001122
ORDER
Upon consideration of the motion to dismiss and the opposition to it, it is this 3rd day of March ORDERED that the motion is granted.
=== deposition | cond.pdf
Hunt v. Plains Rail
Deposition of Roy Banks
Volume I
March 3, 2026
1 Q. Good morning, Mr. Banks.
2 A. Good morning.
=== memo | case memo.docx
MEMORANDUM TO FILE
Hartwell lease
The landlord's notice was sent by e-mail only, and the lease agreement asks for certified mail.
=== - | questions.docx
QUESTIONS FOR DEPOSITION OF CURTIS DALE
1. Where were you on March 3?
=== - | checklist.docx
MOTION CHECKLIST
Notice of motion, memorandum, declaration, proposed order
=== report | inspector.pdf
DISTRICT OF COLUMBIA DEPARTMENT OF BUILDINGS
INSPECTION REPORT
Address: 1418 Lamont Street
The roof does not comply with the code.
=== - | quote.pdf
QUOTE
Repair of roof: $4,150.00. Valid for thirty days. No contract until signed.
=== financial | credit card.pdf
FIRST PRAIRIE BANK
CREDIT CARD STATEMENT
New balance $812.44
Minimum payment due $25.00
=== financial | Scan_0001.pdf
Mercy General Hospital
ITEMIZED STATEMENT
Date of service 03/11/2025
Balance due: $4,332.60
=== financial | Scan_0002.pdf
Lakeside Orthopedic Associates
Billing Statement Account LO-20931
Total charges: $16,235.00
=== financial | Scan_0003.pdf
ITEMIZED BILL
Emergency department visit $2,840.00
=== - | trust.pdf
THE LINDQVIST FAMILY TRUST
DECLARATION OF TRUST
Harold Lindqvist, as trustee, declares that he holds the property listed in Schedule A.
=== agreement | trust ag.pdf
REVOCABLE LIVING TRUST AGREEMENT
This Trust Agreement is made by and between Harold Lindqvist as grantor and as trustee.
=== - | consent.pdf
UNANIMOUS WRITTEN CONSENT OF THE BOARD
The directors approve the merger agreement and authorise the officers to sign it.
=== exhibit | ex 4.pdf
EXHIBIT 4
UNITED STATES DISTRICT COURT
DISTRICT OF KANSAS
ORDER
`
  .split(/^=== /m)
  .slice(1)
  .map((paper) => {
    // The split above has taken away the "=== " mark, so the first line is the rest of the heading
    // row, such as "order | slip.pdf", and all others are the paper's words. A line within a paper
    // may therefore not begin with "=== ", or it would start a new paper. Splitting at "\n" is
    // enough even if the source is saved with other line ends, since a template literal turns them
    // into "\n". For the same reason of its being a template, a backtick, a backslash or a dollar
    // sign before a brace would need escaping in the words; sums like "$14,200" do not.
    const [head = "", ...lines] = paper.split("\n");
    // The separator is a bar with a blank on each side. A name that held one itself would be cut
    // there, as only the first two parts are taken, and a row without one gives an empty filename.
    // The kind is taken as it is written and compared with no list, so a misspelt one passes
    // through unnoticed. Filenames are no key: "Order Granting Motion to Dismiss.pdf" stands here
    // twice, with different words.
    const [kind = "", filename = ""] = head.split(" | ");
    // A dash marks a paper that should get no kind, and becomes the same undefined that the type
    // Found uses for that. So "=== exhibit | x.txt" yields the kind "exhibit" and the text
    // "Exhibit B\nPhotographs of the roof\n", while "=== - | PO.pdf" yields no kind. Joining with
    // "\n" gives the lines back unchanged, with blank lines, line numbers and wide gaps. Those
    // gaps matter, because piecesOf tells the columns of a caption apart by three or more blanks;
    // tidying the spaces in the samples would change what they test. The heading row stays out of
    // the text, so the expected kind is not among the words.
    return { kind: kind === "-" ? undefined : kind, filename, text: lines.join("\n") };
  });
