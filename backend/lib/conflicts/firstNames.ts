/**
 * First names in their usual spelling: two of them are two people, however alike they look. A spelling that isn't here
 * ("Jonh") counts as a slip of the nearest one that is.
 */
import { NICKNAMES } from "./nicknames";

/**
 * A name belongs here only if people really bear it, since a listed spelling no longer passes for
 * a slip of its neighbour. The tests show both sides: Mark, Mary and Marty are all listed and stay
 * apart under one surname, while "Maire" isn't, so Diane Maire Prentiss is still found as Diane
 * Marie Prentiss. Adding a common misspelling would therefore hide people from a conflict check.
 * Being listed isn't the last word, though: Bryan and Brian both stand here, and the tests still
 * expect Bryan Cole to be found as Brian Cole. The entries are in lower case and without accents.
 */
const ORDINARY = (
  "aaliyah aaron abdul abel abigail ada adam addison adele adrian adriana adrienne ahmed aiden aimee aisha akira " +
  "alan alana alba albert alberta alec alejandra alejandro alessandra alex alexa alexander alexandra alexandria " +
  "alexia alexis alfred ali alice alicia alina alisha alison allen allison alma alvin alyssa amanda amara amari " +
  "amber amelia amina amir amit amrita amy ana anaya andre andrea andreas andres andrew angel angela angelica " +
  "angelina angelo angie anika anita anjali ann anna annabelle anne annette annie ansel anthony antoine anton " +
  "antonia antonio anusha april arash archana ariana ariel arjun arlo armando arthur arturo asha asher ashlee " +
  "ashley astrid atticus aubrey audrey aurora austin autumn ava avery axel ayla bailey barbara barry bart beatrice " +
  "beau becky belinda bella benito benjamin bernadette bernard beth bethany betty beverly bianca bill billy bjorn " +
  "blake bob bobby bonnie boris brad braden bradley brady brandi brandon brandy breanna brenda brendan brent brett " +
  "brian briana brianna bridget brigitte brittany brittney brody brooke brooklyn bruce bruno bryan bryce caitlin " +
  "caitlyn caleb callum calvin cameron camila candace candice carina carl carla carlo carlos carly carmen carol " +
  "caroline carolyn carrie carson carter casey cassandra cassidy cassie catherine cathy cecil celeste cesar chad " +
  "chandra charlene charles charlotte chase chelsea chelsey cheng cheryl cheyenne chloe chris christian christie " +
  "christina christine christopher christy ciara cindy claire clara clarence clarissa claude claudia clay clayton " +
  "clement cleo clifford clinton clyde cody cohen cole colette colin colleen collin colton connie connor cooper " +
  "cora corey corinne cory courtney craig cristian cristina cruz crystal curtis cynthia cyrus dahlia daisy dakota " +
  "dale dallas dalton damian damon dan dana daniel daniela danielle danny dante daphne daria darin darius darlene " +
  "darrell darren darryl daryl dashiell dave david dawn dean deanna debbie deborah debra deepak delia delilah " +
  "demetrius denis denise dennis denzel derek derrick desiree destiny devin devon dexter dhruv diamond diana diane " +
  "diego dillon dina dmitri dolores dominic dominique don donald donna dora dorian doris dorothy douglas drew duane " +
  "duncan dustin dwayne dylan earl easton ebony eddie eden edgar edith edna eduardo edward edwin edwina eileen " +
  "elaina elaine eleanor elena eli eliana elias elijah elisa elise elizabeth ella ellen elliot eloise elsa elton " +
  "emerson emil emilio emily emma emmanuel emmett enrique enzo eric erica erik erika erin ernest ernesto estelle " +
  "esther ethan etta eugene eva evan evangeline evelyn everett ezekiel ezra fabian faisal faith farah farid fatima " +
  "felicia felipe felix fernando fiona flora florence floyd forrest frances francis francisco frank franklin fred " +
  "frederica frederick freya gabriel gabriela gabriella gabrielle gail galina garrett gary gavin gemma gene " +
  "genevieve geoffrey george georgia georgina gerald geraldine gerard gianna gilbert gina giselle giulia gladys " +
  "glen glenda glenn gloria gordon grace grant greg gregg gregory greta griffin guadalupe guillermo gustavo guy " +
  "gwen gwendolyn hadley hailey hakim haley hank hannah harlan harold harper harriet harrison harry harvey hassan " +
  "hayden hayley hazel heather hector heidi helen helena helga henrik henry herbert herman hilary hiroshi holly " +
  "homer hope howard hudson hugo hunter hussein ian ibrahim ida ignacio ike imani imran ines ingrid ira irene iris " +
  "isaac isabel isabella isaiah isla ismael israel ivan ivy jack jackie jackson jaclyn jacob jacqueline jada jade " +
  "jaden jaime jake jamal james jamie jane janelle janet janice jared jasmin jasmine jason jasper javier jay jayden " +
  "jean jeanette jeanne jeff jeffery jeffrey jenna jennifer jenny jeremiah jeremy jermaine jerome jerry jesse " +
  "jessica jesus jia jill jillian jim jimmy jo joan joann joanna joanne jocelyn jodi jody joe joel john johnathan " +
  "johnny jolene jon jonathan jonathon jordan jorge jose josefina joseph josepha josephine joshua josiah joy joyce " +
  "juan juana juanita jude judith judy julia julian juliana julie juliet julio julius june justin kai kaitlin " +
  "kaitlyn kamal kara karen kari karim karina karl karla kate katelyn katherine kathleen kathryn kathy katie " +
  "katrina kavita kay kayla kaylee keira keith kelli kellie kelly kelsey kendra kenji kenneth kent kerri kerry " +
  "kevin khalid kiara kim kimberly kirk kirsten krishna krista kristen kristi kristie kristin kristina kristine " +
  "kristopher kristy krystal kurt kyle kylie lacey lamar lance lara larry latasha latoya laura lauren laurence " +
  "laurie lawrence layla lea leah lee leila leland lena leo leon leona leonard leroy leslie levi lewis liam lila " +
  "lillian lily lincoln linda lindsay lindsey lionel lisa lloyd logan lola lonnie lorena lorenzo loretta lori " +
  "lorraine louis louise lourdes luca lucas lucia lucille luis luisa luke luna luther lydia lyle lynn mabel " +
  "mackenzie madeline madison mae magdalena makayla malcolm malik mallory mandy manuel mara marc marcel marcelo " +
  "marcia marco marcus margaret margot maria mariah marian marie marilyn marina mario marion marisa marisol marissa " +
  "marjorie mark marlene marlon marsha marshall marta martha martin martina marty marvin mary mason mateo mathew " +
  "mathilda matilda matthew maureen maurice mauricio max maxine maxwell maya mckenzie meagan megan meghan mehdi mei " +
  "melanie melinda melissa melody melvin mercedes meredith mia michael michaela micheal michele michelle miguel " +
  "mikayla mike mila miles milton mindy minh miranda miriam misty mitchell mohammed mohan moira molly monica " +
  "monique morgan morris moses muhammad murray mustafa myra myrtle nadia nadine nancy naomi nasir natalia natalie " +
  "natasha nathan nathaniel neha neil nelson nia nicholas nichole nicolas nicole nikita nikolai nina nisha noah " +
  "noel nolan nora norma norman oliver olivia omar opal ophelia orlando oscar otis otto owen pablo paige paloma pam " +
  "pamela parker pat patience patricia patrick patty paul paula paulina pearl pedro peggy penelope penny perry " +
  "peter petra philip phillip phoebe phyllis pierre polly porter preston priscilla priya quentin quinn rachael " +
  "rachel rafael rahul raj rajesh ralph ramon ramona randall randy raquel raven ravi ray raymond rebecca rebekah " +
  "regina reginald reid renata rene renee reza rhoda rhonda ricardo richard rick rickey ricky riley rita robert " +
  "roberta roberto robin robyn rocio rodney rodolfo rodrigo roger rohan roland roman ron ronald ronnie rosa " +
  "rosalind rosario rose rosemary ross roxanne roy ruben ruby rudolph rufus russell ruth ryan sabrina sadie sally " +
  "salma salvador samantha samuel sandra sandy sanjay santiago sara sarah sasha saul savannah scarlett scott sean " +
  "sebastian selena serena sergio seth shane shannon shari sharon shaun shawn shawna sheena sheila shelby sheldon " +
  "shelia shelley shelly sheri sherri sherry sheryl shirley sidney sierra silas silvia simon simone sofia sonia " +
  "sonya sophia spencer stacey stacie stacy stanley stefanie stella stephanie stephen steve steven stewart stuart " +
  "sue summer sunil sunita susan susannah suzanne svetlana sydney sylvia tabitha tamara tami tammie tammy tanner " +
  "tanya tara tariq tasha tatiana taylor teresa terrance terrence terri terry tessa thelma theo theodore theresa " +
  "thomas tiffany tim timothy tina tobias todd tom tomas tommy toni tony tonya tracey traci tracie tracy travis " +
  "trent trevor tricia trinity tristan troy tyler tyrone ursula valentina valerie vanessa vera vernon veronica " +
  "vicente vicki vickie victor victoria vijay vikram vincent viola violet virginia vivek vivian wade wallace walter " +
  "wanda warren wayne wendell wendy wesley whitney wilbur wilfred willa willard william willie winifred winston " +
  "wyatt xavier ximena yasmin yesenia yolanda yusuf yvette yvonne zachary zane zara zoe zoey"
).split(" ");

/**
 * The pieces of text are joined before they are split at single spaces, so each piece but the last
 * has to end in a space: without it "akira" and "alan" would become the one entry "akiraalan". A
 * doubled space, or one after "zoey", would put an empty string among the names. Flattening the
 * nicknames loses which of them belong together, so this set can only tell whether a word is a
 * first name, not whose short form it is. A name in both lists is kept once. Lookups compare
 * exactly, so a word has to be in lower case first.
 */
export const FIRST_NAMES = new Set([...ORDINARY, ...NICKNAMES.flat()]);
